import { unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import { handleOnlyNotFound } from '../../files/presence.ts'
import type { Range } from './DefaultRangePolicy.ts'
import { files, type Awaitable, type OpenFile } from './fileAccess.ts'
import { RunningDigest } from './RunningDigest.ts'
import { ChecksumValidator, type DownloadValidator } from './validators.ts'

/** Size, in bytes, from which a file is flushed to the disk. Smaller ones are quickly checked after a crash. */
const SYNC_THRESHOLD = 2 * 1024 * 1024

/** Limit for the bytes beyond twice the announced size. Some lists have wrong sizes, but an endless file would fill the disk. */
const MAX_SURPLUS = 64 * 1024 * 1024

/** The file that a download writes, in any order. */
export class OutputFile {
  /** The parts that are missing, in order. While the size of the file is unknown, there is only one, without an end. */
  missing: Range[]
  /** Size of the complete file in bytes; 0 while unknown. */
  total: number
  /** URL whose server can send the missing parts. */
  source?: string
  private digest?: RunningDigest
  /** Size of the file on the disk, in bytes: with gaps, and with what is left of a longer file. */
  private size: number

  private constructor(
    private readonly path: string,
    private readonly file: OpenFile,
    private readonly validator: DownloadValidator | undefined,
    private readonly announcedSize: number,
    beginning: number,
  ) {
    this.size = beginning
    this.total = announcedSize
    // After the last byte, the launcher may have ended before the file was moved.
    this.missing = beginning && beginning === announcedSize ? [] : [{ start: beginning, end: -1 }]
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

  /** Number of bytes that are there. */
  get progress(): number {
    return this.missing.reduce((rest, { start, end }) => rest - (end === -1 ? this.total : end + 1) + start, this.total)
  }

  async write(chunks: Buffer[], position: number): Promise<void> {
    const length = chunks.reduce((sum, chunk) => sum + chunk.length, 0)
    if (this.announcedSize && position + length > 2 * this.announcedSize + MAX_SURPLUS)
      throw new InternalError('FileTooLargeError', `More comes for ${this.path} than was announced`)
    if (this.missing.length > 1 && this.size <= this.total) {
      // If the launcher is killed, the gaps would count as content. With a file that is too large, the next download begins again.
      this.size = this.total + 1
      await this.file.truncate(this.size)
    }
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

  /** Notes what a server is going to send. `total` is 0 while unknown. */
  expect(missing: Range[], total: number, source?: string) {
    this.missing = missing
    this.total = total || this.total
    this.source = source
    // Instead of continuing the file, the server may send all of it.
    if (missing[0]!.start === 0 && this.size > 0) this.startDigest()
  }

  /** Prepares the next request. Parts from another server may belong to another file, so without a digest all begins again. */
  async prepare(url: string): Promise<void> {
    if (!this.isCheckable && this.source !== url) return this.clear()
    if (this.missing[0]?.end === -1) return
    const missing: Range[] = []
    for (const { start, end } of this.missing.filter(isMissing)) {
      const last = missing.at(-1)
      if (last?.end === start - 1) last.end = end
      else missing.push({ start, end })
    }
    // Without an end, the server may also send the whole file.
    if (missing.length === 1 && missing[0]!.end === this.total - 1) missing[0]!.end = -1
    this.missing = missing
  }

  async clear(): Promise<void> {
    this.missing = [{ start: 0, end: -1 }]
    this.total = this.announcedSize
    if (this.size > 0) await this.file.truncate(0)
    this.size = 0
    this.startDigest()
  }

  /** Gives the complete file its right size. */
  trim(): Awaitable<void> {
    if (this.size === this.progress) return
    this.size = this.progress
    return this.file.truncate(this.size)
  }

  sync(): Awaitable<void> {
    if (this.size > SYNC_THRESHOLD) return this.file.datasync()
  }

  /** Checks the complete file. Nothing stays of a wrong one. */
  async validate(url: string): Promise<void> {
    try {
      if (this.digest) (this.validator as ChecksumValidator).compare(await this.digest.finish(this.file, this.size), this.path, url)
      else await this.validator?.validate(this.path, url)
    } catch (error) {
      await this.clear()
      throw error
    }
  }

  close(): Awaitable<void> {
    return this.file.close()
  }

  /** Closes an incomplete file. Its beginning stays for the next download if it can be checked then. */
  async abandon(): Promise<void> {
    const end = this.isCheckable ? (this.missing.find(isMissing)?.start ?? this.progress) : 0
    if (end > 0 && end <= this.announcedSize) await this.file.truncate(end)
    else await unlink(this.path).catch(() => {})
    await this.file.close()
  }

  private get isCheckable(): boolean {
    return this.announcedSize > 0 && !!this.digest
  }

  private startDigest() {
    const checksum = this.validator instanceof ChecksumValidator ? this.validator.checksum : undefined
    this.digest = checksum && new RunningDigest(checksum.algorithm)
  }
}

const isMissing = ({ start, end }: Range) => end === -1 || start <= end

async function openWithFolder(path: string): Promise<OpenFile> {
  try {
    return await files.open(path, 'w+')
  } catch (error) {
    handleOnlyNotFound(error)
    await files.makeFolder(dirname(path))
    return files.open(path, 'w+')
  }
}
