import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'

/** The digest of everything a stream yields, as lower-case hexadecimal digits. */
export async function checksumFromStream(stream: NodeJS.ReadableStream, algorithm: string): Promise<string> {
  const hash = createHash(algorithm)
  await pipeline(stream, hash)
  return hash.digest('hex')
}

/** The digest of a file; no value when the file is absent or cannot be read. */
export function checksum(path: string, algorithm: string): Promise<string | undefined> {
  return checksumFromStream(createReadStream(path), algorithm).catch(() => undefined)
}

export async function validateSha256(path: string, sha256: string): Promise<boolean> {
  return (await checksum(path, 'sha256')) === sha256
}
