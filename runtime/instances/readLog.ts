import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { constants, createGunzip } from 'node:zlib'
import type { EncodingWorker } from '../game/launch/output/EncodingWorker.ts'
import { maskTokens } from './maskTokens.ts'

/** Maximum size of a log for pages, in bytes: about 20,000 lines. More would block every window. */
const MAX_SIZE = 2 * 1024 * 1024

/**
 * Reads a log in any encoding, without access tokens. A long log lacks its middle: its beginning lists the mods, and its end has
 * the reason of a crash.
 */
export async function readLog(path: string, worker: EncodingWorker, maxSize = MAX_SIZE): Promise<string> {
  return maskTokens(await readText(path, worker, maxSize))
}

async function readText(path: string, worker: EncodingWorker, maxSize: number): Promise<string> {
  const [start, end] = await (path.endsWith('.gz') ? readPackedEnds(path, maxSize) : readEnds(path, maxSize))
  const encoding = await worker.guessEncodingByBuffer(end ? Buffer.concat([start, end]) : start).catch(() => null)
  if (!end) return worker.decode(start, encoding)
  const [first, last] = await Promise.all([start, end].map((bytes) => worker.decode(bytes, encoding)))
  // Only whole lines are kept, as the cut may be in the middle of a character.
  return `${first.slice(0, first.lastIndexOf('\n') + 1)}[…]\n${last.slice(last.indexOf('\n') + 1)}`
}

const getStartSize = (maxSize: number) => Math.floor(maxSize / 4)

/**
 * Reads a log, without the middle of a long one.
 * @returns the whole log, or its beginning and its end
 */
async function readEnds(path: string, maxSize: number): Promise<[Buffer, Buffer?]> {
  const { size } = await stat(path)
  if (size <= maxSize) return [await buffer(createReadStream(path))]
  const startSize = getStartSize(maxSize)
  return [
    await buffer(createReadStream(path, { end: startSize - 1 })),
    await buffer(createReadStream(path, { start: size - maxSize + startSize, end: size - 1 })),
  ]
}

async function readPackedEnds(path: string, maxSize: number): Promise<[Buffer, Buffer?]> {
  const startSize = getStartSize(maxSize)
  let start = Buffer.alloc(0)
  const chunks: Buffer[] = []
  let size = 0
  let isCut = false

  async function keepEnds(source: AsyncIterable<Buffer>) {
    for await (let chunk of source) {
      if (start.length < startSize) {
        const missing = startSize - start.length
        start = Buffer.concat([start, chunk.subarray(0, missing)])
        chunk = chunk.subarray(missing)
      }
      chunks.push(chunk)
      size += chunk.length
      while (size - chunks[0]!.length >= maxSize - startSize) {
        size -= chunks.shift()!.length
        isCut = true
      }
    }
  }

  // A game that was killed leaves an archive without an end. Its content can still be read.
  await pipeline(createReadStream(path), createGunzip({ finishFlush: constants.Z_SYNC_FLUSH }), keepEnds)
  return isCut ? [start, Buffer.concat(chunks)] : [Buffer.concat([start, ...chunks])]
}
