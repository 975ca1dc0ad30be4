import { createReadStream } from 'node:fs'
import { checksumFromStream } from '../../files/checksum.ts'
import { exists, handleOnlyNotFound } from '../../files/presence.ts'

/** The digest of a game file; nothing when it does not exist. A file that cannot be read is a failure, not a missing file. */
export async function checksum(file: string, algorithm: string): Promise<string | undefined> {
  return checksumFromStream(createReadStream(file), algorithm).catch(handleOnlyNotFound)
}

/**
 * Whether a file is there with the expected content.
 * @param sha1 empty when the digest is not known; the file then only has to exist
 * @param strict whether an unknown digest counts as wrong
 */
export async function validateSha1(file: string, sha1: string | undefined, strict = false): Promise<boolean> {
  if (!sha1) return !strict && (await exists(file))
  return (await checksum(file, 'sha1')) === sha1.toLowerCase()
}
