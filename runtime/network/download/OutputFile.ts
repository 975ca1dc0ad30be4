import { dirname } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { files, type OpenFile } from './fileAccess.ts'
import { RunningDigest } from './RunningDigest.ts'
import { ChecksumValidator, type DownloadValidator } from './validators.ts'

/** Size, in bytes, from which a file is flushed to the disk. Smaller ones are quickly checked after a crash. */
const SYNC_THRESHOLD = 2 * 1024 * 1024

/** Limit for the bytes beyond twice the announced size. Some lists have wrong sizes, but an endless file would fill the disk. */
const MAX_SURPLUS = 64 * 1024 * 1024

/** The file that a download writes, in any order. */
export class OutputFile {
  private digest?: RunningDigest
  private size = 0

  private constructor(
    private readonly path: string,
    private readonly file: OpenFile,
    private readonly validator: DownloadValidator | undefined,
    private readonly maxSize: number,
  ) {
    this.startDigest()
  }

  /**
   * @param validator if it has a checksum, the digest is computed while the file is written
   * @param announcedSize in bytes; 0 if unknown
   * @param goesOn whether to continue an incomplete file. This needs a checksum, as its content may be wrong
   */
  static async create(path: string, validator?: DownloadValidator, announcedSize = 0, goesOn = false): Promise<OutputFile> {
    const maxSize = announcedSize ? 2 * announcedSize + MAX_SURPLUS : Infinity
    const left = goesOn && validator instanceof ChecksumValidator ? ((await files.getSize(path)) ?? 0) : 0
    const isKept = left > 0 && left < announcedSize
    const output = new OutputFile(path, isKept ? await files.open(path, 'r+') : await openWithFolder(path), validator, maxSize)
    if (isKept) output.size = left
    return output
  }

  /** Size of the file so far, in bytes. */
  get end() {
    return this.size
  }

  async write(chunks: Buffer[], position: number): Promise<void> {
    const length = chunks.reduce((sum, chunk) => sum + chunk.length, 0)
    if (position + length > this.maxSize) throw new InternalError('FileTooLargeError', `More comes for ${this.path} than was announced`)
    // On a full disk, the system writes only a part, without an error. The next call fails.
    for (let written = 0; written < length;) {
      const rest = written === 0 ? chunks : [Buffer.concat(chunks).subarray(written)]
      written += (await this.file.writev(rest, position + written)).bytesWritten
    }
    this.size = Math.max(this.size, position + length)
    for (const chunk of chunks) {
      this.digest?.follow(chunk, position)
      position += chunk.length
    }
  }

  async clear(): Promise<void> {
    if (this.size === 0) return
    await this.file.truncate(0)
    this.size = 0
    this.startDigest()
  }

  async sync(): Promise<void> {
    if (this.size > SYNC_THRESHOLD) await this.file.datasync()
  }

  async validate(url: string): Promise<void> {
    if (this.digest) (this.validator as ChecksumValidator).compare(await this.digest.finish(this.file, this.size), this.path, url)
    else await this.validator?.validate(this.path, url)
  }

  async close(): Promise<void> {
    await this.file.close()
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
