import { createHash } from 'node:crypto'
import { files, type OpenFile } from './fileAccess.ts'

const READ_SIZE = 1024 * 1024

/** Digest of a file, computed while the file is written, as far as that happens in order. */
export class RunningDigest {
  private readonly hash
  private position = 0

  constructor(algorithm: string) {
    this.hash = createHash(algorithm)
  }

  /** Adds bytes to the digest. Those that come out of order are skipped, and `finish` reads them from the file. */
  follow(chunk: Uint8Array, position: number) {
    if (position !== this.position) return
    this.hash.update(chunk)
    this.position += chunk.length
  }

  /** Returns the digest of the whole file in lower-case hexadecimal digits. */
  async finish(file: OpenFile, size: number): Promise<string> {
    const length = Math.min(size - this.position, READ_SIZE)
    if (length <= 0) return this.hash.digest('hex')
    // Two buffers, so that the next piece is read while one is hashed.
    const buffers = [Buffer.allocUnsafe(length), Buffer.allocUnsafe(length)]
    const read = async (position: number) => {
      const buffer = buffers.reverse()[0]!
      const { bytesRead } = await file.read(buffer, 0, length, position)
      return buffer.subarray(0, bytesRead)
    }
    let next: Promise<Buffer> | undefined = read(this.position)
    while (next) {
      const piece: Buffer = await next
      const position = this.position + piece.length
      next = piece.length > 0 && position < size ? read(position) : undefined
      this.follow(piece, this.position)
    }
    return this.hash.digest('hex')
  }
}

export async function digestFile(path: string, algorithm: string): Promise<string> {
  const file = await files.open(path, 'r')
  try {
    return await new RunningDigest(algorithm).finish(file, (await file.stat()).size)
  } finally {
    await file.close()
  }
}
