import { createHash } from 'node:crypto'
import { closeSync, openSync, readSync } from 'node:fs'
import { getSerializedError } from '../core/errors/getSerializedError.ts'
import type { ResourceWorker } from './ResourceWorker.ts'

const chunk = Buffer.allocUnsafe(1024 * 1024)

/**
 * The digest of a file; nothing when it cannot be read. Over thousands of files this takes far less time than streams,
 * but holds up the thread: only workers may use it.
 */
export function checksumSync(path: string, algorithm: string): string | undefined {
  const hash = createHash(algorithm)
  let file: number | undefined
  try {
    file = openSync(path, 'r')
    for (let size = readSync(file, chunk); size > 0; size = readSync(file, chunk)) hash.update(chunk.subarray(0, size))
    return hash.digest('hex')
  } catch {
    return undefined
  } finally {
    if (file !== undefined) closeSync(file)
  }
}

/** The path of a file and the kind of its digest. */
export type FileToRead = Parameters<ResourceWorker['checksum']>

/** What came of each file: one that fails takes nothing from the others. */
export type ChecksumOutcomes = PromiseSettledResult<Awaited<ReturnType<ResourceWorker['checksum']>>>[]

export async function checksumAll(files: FileToRead[]): Promise<ChecksumOutcomes> {
  return Promise.allSettled(
    files.map(async (file) => {
      try {
        return checksumSync(...file)
      } catch (error) {
        throw await getSerializedError(error)
      }
    }),
  )
}
