import { dirname } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { files, type OpenFile } from './fileAccess.ts'
import { RunningDigest } from './RunningDigest.ts'
import { ChecksumValidator, type DownloadValidator } from './validators.ts'

/** A smaller file that a crash cuts short is found by its size or digest; for larger ones that would cost too much. */
const SYNC_THRESHOLD = 2 * 1024 * 1024

/** In bytes. Some lists tell wrong sizes, but a file that never ends would fill the disk. */
const MAX_SURPLUS = 64 * 1024 * 1024

/** The file that a download writes. Its parts may arrive in any order. */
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
   * @param validator what will decide about the file; if that is its digest, it is computed on the way
   * @param announcedSize 0 when nobody has told it
   * @param goesOn whether what a broken download has left is kept; only a digest can tell whether that was any good
   */
  static async create(path: string, validator?: DownloadValidator, announcedSize = 0, goesOn = false): Promise<OutputFile> {
    const maxSize = announcedSize ? 2 * announcedSize + MAX_SURPLUS : Infinity
    const left = goesOn && validator instanceof ChecksumValidator ? ((await files.getSize(path)) ?? 0) : 0
    const isKept = left > 0 && left < announcedSize
    const output = new OutputFile(path, isKept ? await files.open(path, 'r+') : await openWithFolder(path), validator, maxSize)
    if (isKept) output.size = left
    return output
  }

  /** Where the next bytes belong if they come in order. */
  get end() {
    return this.size
  }

  /** Writes chunks one after another from a position on. */
  async write(chunks: Buffer[], position: number): Promise<void> {
    const length = chunks.reduce((sum, chunk) => sum + chunk.length, 0)
    if (position + length > this.maxSize) throw new InternalError('FileTooLargeError', `More comes for ${this.path} than was announced`)
    // A disk that runs full takes a part, and refuses the rest only when it is asked again.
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

  /** Drops what has been written, to begin again. */
  async clear(): Promise<void> {
    if (this.size === 0) return
    await this.file.truncate(0)
    this.size = 0
    this.startDigest()
  }

  /** Has the system write a large file to the disk. */
  async sync(): Promise<void> {
    if (this.size > SYNC_THRESHOLD) await this.file.datasync()
  }

  /** Fails when the file is not what it should be. */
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
