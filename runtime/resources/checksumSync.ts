import { createHash } from 'node:crypto'
import { closeSync, openSync, readSync } from 'node:fs'
import { crc32 } from 'node:zlib'
import { getSerializedError } from '../core/errors/getSerializedError.ts'

/** Files up to this size are read at once. */
const THREASHOLD = 65536 * 20

/** Kept, since to get new memory for each file takes several times as long as to compute its digest. */
const chunk = Buffer.allocUnsafeSlow(THREASHOLD)

/**
 * The digest of a file; nothing when it cannot be read. Over thousands of files this takes far less time than streams,
 * but holds up the thread: only workers may use it.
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

/** The checksum that archives keep of their files. */
function crc32Sync(path: string): number {
  let value = 0
  for (const bytes of readChunks(path)) value = crc32(bytes, value)
  return value
}

/** All bytes of a file, piece by piece. A piece holds only until the next one is taken. */
export function* readChunks(path: string): Generator<Buffer> {
  const file = openSync(path, 'r')
  try {
    for (let size = readSync(file, chunk); size > 0; size = readSync(file, chunk)) yield chunk.subarray(0, size)
  } finally {
    closeSync(file)
  }
}

/** The path of a file and the kind of its digest. */
export type FileToRead = [path: string, algorithm: string]

/** What came of each file: one that fails takes nothing from the others. */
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
