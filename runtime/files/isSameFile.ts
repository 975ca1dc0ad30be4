import type { BigIntStats } from 'node:fs'
import { open, stat, type FileHandle } from 'node:fs/promises'

const CHUNK_SIZE = 128 * 1024

/** Whether two paths lead to the same file. Inode numbers are only unique on one device, and can be too large for a `number`. */
export function isSameInode(a: BigIntStats, b: BigIntStats): boolean {
  return a.ino === b.ino && a.dev === b.dev
}

/** Whether two files have the same content. */
export async function isSameFile(a: string, b: string): Promise<boolean> {
  if (a === b) return true
  const [statsA, statsB] = await Promise.all([a, b].map((path) => stat(path, { bigint: true }).catch(() => undefined)))
  if (!statsA || !statsB) return false
  if (isSameInode(statsA, statsB)) return true
  if (statsA.size !== statsB.size) return false

  const fileA = await open(a)
  try {
    const fileB = await open(b)
    try {
      return await hasSameContent(fileA, fileB)
    } finally {
      await fileB.close()
    }
  } finally {
    await fileA.close()
  }
}

async function hasSameContent(a: FileHandle, b: FileHandle): Promise<boolean> {
  const buffer = Buffer.allocUnsafe(2 * CHUNK_SIZE)
  const chunkA = buffer.subarray(0, CHUNK_SIZE)
  const chunkB = buffer.subarray(CHUNK_SIZE)
  for (let position = 0; ; position += CHUNK_SIZE) {
    const [{ bytesRead: readA }, { bytesRead: readB }] = await Promise.all([a.read(chunkA, 0, CHUNK_SIZE, position), b.read(chunkB, 0, CHUNK_SIZE, position)])
    if (readA !== readB || !chunkA.subarray(0, readA).equals(chunkB.subarray(0, readB))) return false
    if (readA < CHUNK_SIZE) return true
  }
}
