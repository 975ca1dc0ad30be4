import { isAscii } from 'node:buffer'
import type { EncodingWorker } from './EncodingWorker.ts'

/** Number of non-ASCII bytes after which the detected encoding is final. */
const ENOUGH_EVIDENCE = 100
/** Maximum number of bytes that are held back while a character seems to be incomplete. */
const MAX_CARRIED = 4096

/** Detects the encoding of a program's output from the output itself. */
export class OutputDecoder {
  private encoding: string | null = null
  private evidence = Buffer.alloc(0)

  /** @param onFailure called when the worker cannot decode some output, which is then read as UTF-8 */
  constructor(
    private readonly worker: EncodingWorker,
    private readonly onFailure: (error: unknown) => void,
  ) {}

  /** Decodes a stream chunk by chunk. The stream is paused while a chunk is decoded. */
  async *read(stream: AsyncIterable<Buffer>): AsyncGenerator<string> {
    let carried = Buffer.alloc(0)
    for await (const chunk of stream) {
      const bytes = Buffer.concat([carried, chunk])
      const end = findEndOfWholeCharacters(bytes)
      carried = bytes.subarray(end)
      if (end > 0) yield await this.decode(bytes.subarray(0, end))
    }
    if (carried.length > 0) yield await this.decode(carried)
  }

  async decode(bytes: Buffer): Promise<string> {
    // Most games print only ASCII, which is the same in every encoding. It needs no worker.
    if (isAscii(bytes)) return bytes.toString('latin1')
    try {
      await this.learn(bytes)
      return await this.worker.decode(bytes, this.encoding)
    } catch (error) {
      this.onFailure(error)
      return bytes.toString()
    }
  }

  /** Detects the encoding from all non-ASCII output so far: the first piece is often just the user's name in a path. */
  private async learn(bytes: Buffer) {
    if (this.evidence.filter((byte) => byte >= 0x80).length >= ENOUGH_EVIDENCE) return
    this.evidence = Buffer.concat([this.evidence, bytes])
    this.encoding = await this.worker.guessEncodingByBuffer(this.evidence)
  }
}

/** Returns the position at which a chunk can be cut without splitting a character, in any encoding. */
function findEndOfWholeCharacters(bytes: Buffer): number {
  // Bytes below "0" (line breaks, spaces, most punctuation) are never part of a multi-byte character.
  let end = bytes.length
  while (end > 0 && bytes[end - 1] >= 0x30) end--
  return isAscii(bytes.subarray(end)) || bytes.length - end > MAX_CARRIED ? bytes.length : end
}
