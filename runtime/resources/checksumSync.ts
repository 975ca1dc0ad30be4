import { createHash } from 'node:crypto'
import { closeSync, openSync, readSync } from 'node:fs'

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
