import { isAscii } from 'node:buffer'
import type { EncodingWorker } from './EncodingWorker.ts'

/** How many bytes outside of ASCII make a guess sure enough to be kept. */
const ENOUGH_EVIDENCE = 100
/** How much is held back at most, should no character seem to end. */
const MAX_CARRIED = 4096

/** Turns the output of one program into text, in the encoding that the output itself shows. */
export class OutputDecoder {
  private encoding: string | null = null
  private evidence = Buffer.alloc(0)

  /** @param onFailure hears about output that the worker cannot decode; it is read as UTF-8 */
  constructor(
    private readonly worker: EncodingWorker,
    private readonly onFailure: (error: unknown) => void,
  ) {}

  /** The texts of one stream, chunk by chunk. The stream waits while a chunk is decoded. */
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
    // Most games print nothing else. It reads the same in every encoding, and needs no thread.
    if (isAscii(bytes)) return bytes.toString('latin1')
    try {
      await this.learn(bytes)
      return await this.worker.decode(bytes, this.encoding)
    } catch (error) {
      this.onFailure(error)
      return bytes.toString()
    }
  }

  /** The first telling text is often just the user's name in a path, which may be too short to judge by. */
  private async learn(bytes: Buffer) {
    if (this.evidence.filter((byte) => byte >= 0x80).length >= ENOUGH_EVIDENCE) return
    this.evidence = Buffer.concat([this.evidence, bytes])
    this.encoding = await this.worker.guessEncodingByBuffer(this.evidence)
  }
}

/** Where a chunk can be cut without tearing a character apart, whatever the encoding. */
function findEndOfWholeCharacters(bytes: Buffer): number {
  // Bytes below "0" (line ends, blanks, most punctuation) are never a part of a longer character.
  let end = bytes.length
  while (end > 0 && bytes[end - 1] >= 0x30) end--
  return isAscii(bytes.subarray(end)) || bytes.length - end > MAX_CARRIED ? bytes.length : end
}
