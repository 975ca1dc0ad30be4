import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { maskTokens } from './maskTokens.ts'

/** Whether a path is that of a log or crash report, of the game or of Java. */
export const isLog = (path: string) => /\.log$|^crash-reports\/.*\.txt$/i.test(path)

/** Part of a log in which access tokens are masked, in bytes. Games only log them at their start. */
export const LOG_START = 4 * 1024 * 1024

/** Masks access tokens in the first part of a log. As Latin-1, all other bytes stay the same in any encoding. */
export const hideTokens = (start: Buffer) => Buffer.from(maskTokens(start.toString('latin1'), true), 'latin1')

/** Reads a log without access tokens, for sharing. */
export async function* readLog(path: string): AsyncGenerator<Buffer> {
  let isStart = true
  for await (const bytes of createReadStream(path, { highWaterMark: LOG_START })) {
    yield isStart ? hideTokens(bytes) : bytes
    isStart = false
  }
}

/** SHA-1 of a log without access tokens. */
export async function hashLog(path: string): Promise<string> {
  const hash = createHash('sha1')
  for await (const bytes of readLog(path)) hash.update(bytes)
  return hash.digest('hex')
}
