import { close, createReadStream, fstat, read } from 'node:fs'
import { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { RandomAccessReader } from 'yauzl'

/** Number of bytes of an archive that are read at once. The zip library asks for a few at a time, which are then already there. */
const WINDOW_SIZE = 256 * 1024

/** The zip library's type lacks the second argument, which is the number of bytes read. */
type ReadCallback = (error: Error | null, count: number) => void

/** Leaves an archive open when the stream of one entry ends, because the other entries need it. */
const sharedFile = { read, close: (_fd: number, done: () => void) => done() }

/**
 * Replaces the zip library's own reader, which reads only one part of an archive at a time, and throws an error that cannot be
 * caught if an entry's stream is cancelled.
 */
export class ArchiveReader extends RandomAccessReader {
  /** The bytes of the archive that were read last, and their position. */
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
      // The callback is called at once: a later one for each entry would take longer than everything else.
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

/** Reads an archive in memory. The zip library's own reader delays each callback, which takes long. */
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
