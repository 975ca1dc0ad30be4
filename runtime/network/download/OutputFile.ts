import { dirname } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { files, type Awaitable, type OpenFile } from './fileAccess.ts'
import { RunningDigest } from './RunningDigest.ts'
import { ChecksumValidator, type DownloadValidator } from './validators.ts'

/** Size, in bytes, from which a file is flushed to the disk. Smaller ones are quickly checked after a crash. */
const SYNC_THRESHOLD = 2 * 1024 * 1024

/** Limit for the bytes beyond twice the announced size. Some lists have wrong sizes, but an endless file would fill the disk. */
const MAX_SURPLUS = 64 * 1024 * 1024

/** The file that a download writes, in any order. */
export class OutputFile {
  private digest?: RunningDigest
  /** Size of the file in bytes, with gaps. */
  private size: number
  private constructor(
    private readonly path: string,
    private readonly file: OpenFile,
    private readonly validator: DownloadValidator | undefined,
    private readonly announcedSize: number,
    /** Number of bytes from the start of the file to the first gap. */
    public end: number,
  ) {
    this.size = end
    this.startDigest()
  }

  /**
   * Continues an incomplete file if there is one, and its content can be checked.
   * @param validator if it has a checksum, the digest is computed while the file is written
   * @param announcedSize in bytes; 0 if unknown
   */
  static async create(path: string, validator?: DownloadValidator, announcedSize = 0): Promise<OutputFile> {
    const left = announcedSize && validator instanceof ChecksumValidator ? ((await files.getSize(path)) ?? 0) : 0
    const isKept = left > 0 && left <= announcedSize
    return new OutputFile(path, isKept ? await files.open(path, 'r+') : await openWithFolder(path), validator, announcedSize, isKept ? left : 0)
  }

  async write(chunks: Buffer[], position: number): Promise<void> {
    const length = chunks.reduce((sum, chunk) => sum + chunk.length, 0)
    if (this.announcedSize && position + length > 2 * this.announcedSize + MAX_SURPLUS)
      throw new InternalError('FileTooLargeError', `More comes for ${this.path} than was announced`)
    // On a full disk, the system writes only a part, without an error. The next call fails.
    for (let written = 0; written < length;) {
      const rest = written === 0 ? chunks : [Buffer.concat(chunks).subarray(written)]
      written += (await this.file.writev(rest, position + written)).bytesWritten
    }
    // Instead of continuing the file, the server may have sent all of it.
    if (position === 0 && this.end > 0) this.startDigest()
    this.size = Math.max(this.size, position + length)
    if (position <= this.end) this.end = Math.max(this.end, position + length)
    for (const chunk of chunks) {
      this.digest?.follow(chunk, position)
      position += chunk.length
    }
  }

  /** Drops what cannot be continued: all behind the first gap, or the whole file if its content cannot be checked. */
  async tidy(): Promise<void> {
    if (!this.announcedSize || !this.digest) return this.clear()
    if (this.size > this.end) await this.file.truncate(this.end)
    this.size = this.end
  }

  async clear(): Promise<void> {
    await this.file.truncate(0)
    this.size = this.end = 0
    this.startDigest()
  }

  sync(): Awaitable<void> {
    if (this.size > SYNC_THRESHOLD) return this.file.datasync()
  }

  async validate(url: string): Promise<void> {
    if (this.digest) (this.validator as ChecksumValidator).compare(await this.digest.finish(this.file, this.size), this.path, url)
    else await this.validator?.validate(this.path, url)
  }

  close(): Awaitable<void> {
    return this.file.close()
  }

  private startDigest() {
    const checksum = this.validator instanceof ChecksumValidator ? this.validator.checksum : undefined
    this.digest = checksum && new RunningDigest(checksum.algorithm)
  }
}

async function openWithFolder(path: string): Promise<OpenFile> {
  try {
    return await files.open(path, 'w+')
  } catch (error) {
    handleOnlyNotFound(error)
    await files.makeFolder(dirname(path))
    return files.open(path, 'w+')
  }
}
