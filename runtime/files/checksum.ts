import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { exists, handleOnlyNotFound } from './presence.ts'

/** The digest of everything a stream yields, as lower-case hexadecimal digits. */
export async function checksumFromStream(stream: NodeJS.ReadableStream, algorithm: string): Promise<string> {
  const hash = createHash(algorithm)
  await pipeline(stream, hash)
  return hash.digest('hex')
}

/** The digest of a file; nothing when it does not exist. A file that cannot be read is a failure, not a missing file. */
export function checksum(path: string, algorithm: string): Promise<string | undefined> {
  return checksumFromStream(createReadStream(path), algorithm).catch(handleOnlyNotFound)
}

/**
 * Whether a file is there with the expected content.
 * @param sha1 empty when the digest is not known; the file then only has to exist
 * @param strict whether an unknown digest counts as wrong
 */
export async function validateSha1(path: string, sha1: string | undefined, strict = false): Promise<boolean> {
  if (!sha1) return !strict && (await exists(path))
  return (await checksum(path, 'sha1')) === sha1.toLowerCase()
}

export async function validateSha256(path: string, sha256: string): Promise<boolean> {
  return (await checksum(path, 'sha256')) === sha256
}
