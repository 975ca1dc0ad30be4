import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ResourceFile } from '#shared/resources/Resource'

/** Finds the digest of a present file, written as in the lists of files; nothing when it cannot be read. */
type GetDigest = (file: ResourceFile, algorithm: string) => Promise<string | undefined>

/** Tells whether a present file has the content of a listed one; nothing when the list does not say enough. */
export type CompareContent = (present: ResourceFile, listed: InstanceFile) => Promise<boolean | undefined>

/**
 * Digest algorithms for the comparison, the preferred ones first: the index has the first for most files, and archives contain the
 * second.
 */
const ALGORITHMS = ['sha1', 'crc32', 'sha512', 'sha256', 'md5']

/** Creates a function that compares present files with listed ones. It reads each file only once. */
export function createComparison(getDigest: GetDigest): CompareContent {
  const digests = new Map<string, Promise<string | undefined>>()
  return async (present, { hashes, size }) => {
    const algorithm = ALGORITHMS.find((name) => hashes[name])
    if (!algorithm) return undefined
    // A CRC-32 is short, so the size has to match, too.
    if (algorithm === 'crc32' && size !== undefined && size !== present.size) return false
    const key = [algorithm, present.ino, present.mtime, present.size, present.path].join(' ')
    const digest = digests.get(key) ?? getDigest(present, algorithm)
    digests.set(key, digest)
    return hashes[algorithm] === (await digest)
  }
}

/** Whether two lists have the same file. */
export function isSameContent(one: InstanceFile, other: InstanceFile): boolean {
  const algorithm = ALGORITHMS.find((name) => one.hashes[name] && other.hashes[name])
  if (algorithm) return one.hashes[algorithm] === other.hashes[algorithm]
  return !!one.curseforge && one.curseforge.fileId === other.curseforge?.fileId
}
