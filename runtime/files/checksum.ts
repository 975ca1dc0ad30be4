import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { exists, handleOnlyNotFound } from './presence.ts'

/** Digest of a stream, in lower-case hexadecimal digits. */
export async function checksumFromStream(stream: NodeJS.ReadableStream, algorithm: string): Promise<string> {
  const hash = createHash(algorithm)
  await pipeline(stream, hash)
  return hash.digest('hex')
}

/** Digest of a file; undefined if it does not exist. Rejects if it cannot be read. */
export function checksum(path: string, algorithm: string): Promise<string | undefined> {
  return checksumFromStream(createReadStream(path), algorithm).catch(handleOnlyNotFound)
}

/**
 * Whether a file exists, and has the expected content.
 * @param sha1 if it is missing or empty, the file only has to exist
 * @param strict whether a missing `sha1` counts as wrong
 */
export async function validateSha1(path: string, sha1: string | undefined, strict = false): Promise<boolean> {
  if (!sha1) return !strict && (await exists(path))
  return (await checksum(path, 'sha1')) === sha1.toLowerCase()
}

export async function validateSha256(path: string, sha256: string): Promise<boolean> {
  return (await checksum(path, 'sha256')) === sha256
}
