import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { pipeline } from 'node:stream/promises'
import { constants, createGunzip } from 'node:zlib'
import type { EncodingWorker } from '../game/launch/output/EncodingWorker.ts'

/** About 20,000 lines. Mods can fill logs of gigabytes, which would hold up every window on their way to one. */
const MAX_SIZE = 2 * 1024 * 1024

/** Reads a log in whatever encoding it has; of a longer one only the end, which tells how the game ended. */
export async function readLog(path: string, worker: EncodingWorker, maxSize = MAX_SIZE): Promise<string> {
  const { bytes, isCut } = await readEnd(path, maxSize)
  const encoding = await worker.guessEncodingByBuffer(bytes).catch(() => null)
  const text = await worker.decode(bytes, encoding)
  return isCut ? `[…]\n${text.slice(text.indexOf('\n') + 1)}` : text
}

async function readEnd(path: string, maxSize: number) {
  const isPacked = path.endsWith('.gz')
  const start = isPacked ? 0 : Math.max((await stat(path)).size - maxSize, 0)
  const chunks: Buffer[] = []
  let size = 0
  let isCut = start > 0

  async function keepEnd(source: AsyncIterable<Buffer>) {
    for await (const chunk of source) {
      chunks.push(chunk)
      size += chunk.length
      while (size - chunks[0]!.length >= maxSize) {
        size -= chunks.shift()!.length
        isCut = true
      }
    }
  }

  const file = createReadStream(path, { start })
  // A game that was killed leaves a packed log without an end. What is there can still be read.
  if (isPacked) await pipeline(file, createGunzip({ finishFlush: constants.Z_SYNC_FLUSH }), keepEnd)
  else await pipeline(file, keepEnd)
  return { bytes: Buffer.concat(chunks), isCut }
}
