import { close, createReadStream, fstat, read } from 'node:fs'
import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { RandomAccessReader } from 'yauzl'

/** The library asks for headers a few bytes at a time. So many are fetched at once: those of neighbours come along. */
const WINDOW_SIZE = 256 * 1024

/** The types of the library leave out that a read tells how many bytes it got. */
type ReadCallback = (error: Error | null, count: number) => void

/** Keeps the end of one entry's stream from closing the file under the others. */
const sharedFile = { read, close: (_fd: number, done: () => void) => done() }

/**
 * Reads the file of an archive. The library has a reader of its own, but that one fails outside of anybody's reach when
 * an entry is given up half-way, and it reads one piece at a time.
 */
export class ArchiveReader extends RandomAccessReader {
  /** What was read last. */
  #window = { start: 0, bytes: Buffer.alloc(0) }

  constructor(private readonly fd: number) {
    super()
  }

  async getSize(): Promise<number> {
    return (await promisify(fstat)(this.fd)).size
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return createReadStream('', { fd: this.fd, start, end: end - 1, fs: sharedFile })
  }

  override read(buffer: Buffer, offset: number, length: number, position: number, callback: ReadCallback) {
    const { start, bytes } = this.#window
    if (position >= start && position + length <= start + bytes.length) {
      bytes.copy(buffer, offset, position - start, position - start + length)
      // At once, although the library would wait: to come back to each entry later takes longer than all else about it.
      callback(null, length)
    } else if (length > WINDOW_SIZE) {
      read(this.fd, buffer, offset, length, position, callback)
    } else {
      this.#readWindow(position, (error, window) => callback(error, window.copy(buffer, offset, 0, length)))
    }
  }

  override close(callback: (error: Error | null) => void) {
    close(this.fd, callback)
  }

  #readWindow(position: number, callback: (error: Error | null, bytes: Buffer) => void) {
    read(this.fd, Buffer.allocUnsafe(WINDOW_SIZE), 0, WINDOW_SIZE, position, (error, count, buffer) => {
      const bytes = buffer.subarray(0, count)
      if (!error) this.#window = { start: position, bytes }
      callback(error, bytes)
    })
  }
}

/** An archive in memory. The library's own reader comes back later for each few bytes. */
export class MemoryReader extends RandomAccessReader {
  constructor(private readonly bytes: Buffer) {
    super()
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return Readable.from([this.bytes.subarray(start, end)])
  }

  override read(buffer: Buffer, offset: number, length: number, position: number, callback: ReadCallback) {
    callback(null, this.bytes.copy(buffer, offset, position, position + length))
  }
}
