import { close, createReadStream, fstat, read } from 'node:fs'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { RandomAccessReader } from 'yauzl'

/** Keeps the end of one entry's stream from closing the file under the others. */
const sharedFile = { read, close: (_fd: number, done: () => void) => done() }

/**
 * Reads the file of an archive. The library has a reader of its own, but that one fails outside of anybody's reach when
 * an entry is given up half-way, and it reads one piece at a time.
 */
export class ArchiveReader extends RandomAccessReader {
  constructor(private readonly fd: number) {
    super()
  }

  async getSize(): Promise<number> {
    return (await promisify(fstat)(this.fd)).size
  }

  override _readStreamForRange(start: number, end: number): Readable {
    return createReadStream('', { fd: this.fd, start, end: end - 1, fs: sharedFile })
  }

  override read(...args: Parameters<RandomAccessReader['read']>) {
    const [buffer, offset, length, position, callback] = args
    read(this.fd, buffer, offset, length, position, callback)
  }

  override close(callback: (error: Error | null) => void) {
    close(this.fd, callback)
  }
}
