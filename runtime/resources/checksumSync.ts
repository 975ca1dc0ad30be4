import { createHash } from 'node:crypto'
import { closeSync, openSync, readSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import { getSerializedError } from '../core/errors/getSerializedError.ts'

/** Size, in bytes, up to which a file is read in one piece. */
const THREASHOLD = 65536 * 20

/** Memory into which all files are read: allocating it for each one takes several times as long as computing its digest. */
const chunk = Buffer.allocUnsafeSlow(THREASHOLD)

/**
 * Digest of a file; undefined if it cannot be read. Much faster than streams for thousands of files, but blocks the thread, so only
 * workers may call it.
 */
export function checksumSync(path: string, algorithm: string): string | undefined {
  const hash = createHash(algorithm)
  try {
    for (const bytes of readChunks(path)) hash.update(bytes)
    return hash.digest('hex')
  } catch {
    return undefined
  }
}

function crc32Sync(path: string): number {
  let value = 0
  for (const bytes of readChunks(path)) value = crc32(bytes, value)
  return value
}

/** Reads a file in pieces. Each is overwritten by the next one. */
export function* readChunks(path: string): Generator<Buffer> {
  const file = openSync(path, 'r')
  try {
    for (let size = readSync(file, chunk); size > 0; size = readSync(file, chunk)) yield chunk.subarray(0, size)
  } finally {
    closeSync(file)
  }
}

export type FileToRead = [path: string, algorithm: string]

/** Digest or error of each file whose checksum was requested. */
export type ChecksumOutcomes = PromiseSettledResult<string | number | undefined>[]

export async function checksumAll(files: FileToRead[]): Promise<ChecksumOutcomes> {
  return Promise.allSettled(
    files.map(async ([path, algorithm]) => {
      try {
        return algorithm === 'crc32' ? crc32Sync(path) : checksumSync(path, algorithm)
      } catch (error) {
        throw await getSerializedError(error)
      }
    }),
  )
}
