import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { maskTokens } from './maskTokens.ts'

/** Whether a file of a game is what it writes about itself, or what Java writes when it crashes. */
export const isLog = (path: string) => /\.log$|^crash-reports\/.*\.txt$/i.test(path)

/** In bytes. Games write their tokens down at their start. */
export const LOG_START = 4 * 1024 * 1024

/** The start of a log without the player's sign-in. Whatever the encoding is, all else stays as it was. */
export const hideTokens = (start: Buffer) => Buffer.from(maskTokens(start.toString('latin1'), true), 'latin1')

/** Reads a log as others may have it. */
export async function* readLog(path: string): AsyncGenerator<Buffer> {
  let isStart = true
  for await (const bytes of createReadStream(path, { highWaterMark: LOG_START })) {
    yield isStart ? hideTokens(bytes) : bytes
    isStart = false
  }
}

/** The SHA-1 of a log as others get it. */
export async function hashLog(path: string): Promise<string> {
  const hash = createHash('sha1')
  for await (const bytes of readLog(path)) hash.update(bytes)
  return hash.digest('hex')
}
