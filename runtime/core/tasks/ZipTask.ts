import { createReadStream, createWriteStream, type Stats } from 'node:fs'
import { readdir, stat } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ZipFile, type DirectoryOptions, type FileOptions, type Options, type ReadStreamOptions } from 'yazl'
import { replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { CancelledError } from './BaseTask.ts'
import { StreamTask } from './StreamTask.ts'

/** Compressing these files again takes most of the time and saves nothing. */
const PACKED_FILE = /\.(jar|zip|png|ogg|gz)(\.disabled)?$/i

/** Writes a zip archive. Entries are added before the start, and their names use "/" on every system. */
export class ZipTask extends StreamTask {
  readonly #stop = new AbortController()

  constructor(
    readonly destination: string,
    private readonly writer = new ZipFile(),
  ) {
    super()
    this.to = destination
    // An error of one entry aborts the archive. This event also keeps the writer from starting further entries.
    writer.on('error', (error) => this.#stop.abort(error))
  }

  /** Adds a file that does not change until it is packed. */
  addFile(realPath: string, metadataPath: string, options?: Partial<FileOptions>) {
    this.writer.addFile(realPath, metadataPath, { compress: !PACKED_FILE.test(realPath), ...options })
  }

  addReadStream(input: Readable, metadataPath: string, options?: Partial<ReadStreamOptions>) {
    input.on('error', (error) => this.writer.emit('error', error))
    this.writer.addReadStream(input, metadataPath, options)
  }

  addBuffer(buffer: Buffer, metadataPath: string, options?: Partial<Options>) {
    this.writer.addBuffer(buffer, metadataPath, options)
  }

  addEmptyDirectory(metadataPath: string, options?: Partial<DirectoryOptions>) {
    this.writer.addEmptyDirectory(metadataPath, options)
  }

  /**
   * Adds a file, or a folder with its contents. A running game may still write to them. By default, the contents of a folder are
   * placed at the root of the archive.
   * @param leftOut name of files to leave out, at any depth
   */
  async includeAs(realPath: string, zipPath = '', leftOut?: string): Promise<void> {
    const stats = await stat(realPath)
    if (stats.isFile()) this.#addOpenFile(realPath, zipPath, stats)
    if (!stats.isDirectory()) return
    if (zipPath) this.addEmptyDirectory(zipPath)
    const names = (await readdir(realPath)).filter((name) => name !== leftOut)
    const include = (name: string) => this.includeAs(join(realPath, name), zipPath ? `${zipPath}/${name}` : name, leftOut)
    await Promise.all(names.map((name) => include(name).catch(handleOnlyNotFound)))
  }

  /** Adds a file that may still grow, so its size is only read when it is packed. */
  #addOpenFile(realPath: string, metadataPath: string, { mtime, mode }: Stats) {
    this.writer.addReadStreamLazy(metadataPath, { compress: !PACKED_FILE.test(realPath), mtime, mode }, (answer) => {
      answer(
        undefined,
        createReadStream(realPath).on('error', (error) => this.writer.emit('error', error)),
      )
    })
  }

  protected override async runTask(): Promise<void> {
    const { signal } = this.#stop
    const output = this.writer.outputStream as Readable
    try {
      await makeFolder(dirname(this.destination))
      this.writer.end(undefined, (total = -1) => (this.total = total))
      // An earlier archive of this name is replaced only when the new one is complete.
      await replaceBy(this.destination, (beside) => pipeline(output.pipe(this.createMeter()), createWriteStream(beside), { signal }))
    } catch (error) {
      this.writer.emit('error', error)
      // The zip library closes the file that it is packing only at that file's end, so it has to read the rest.
      output.unpipe()
      output.resume()
      throw signal.reason
    }
  }

  protected override async cancelTask(): Promise<void> {
    this.writer.emit('error', new CancelledError())
    await this.ended
  }
}
