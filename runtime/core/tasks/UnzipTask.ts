import { setMaxListeners } from 'node:events'
import { createWriteStream } from 'node:fs'
import { statfs } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { InternalError } from '#shared/exceptions/AnyError'
import { makeFolder } from '../../files/makeFolder.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { runWithLimit } from '../../files/runWithLimit.ts'
import { openEntryReadStream, type Entry, type ZipFile } from '../../files/zip.ts'
import { StreamTask } from './StreamTask.ts'

/** Returns the path for an entry, relative to the destination folder. */
type EntryResolver = (entry: Entry) => string | Promise<string>

const getDefaultEntryResolver = (): EntryResolver => (entry) => entry.fileName

export class UnzipTask extends StreamTask {
  readonly #stop = new AbortController()

  /** @param observer gets each entry's content as a stream, while it is written to the file */
  constructor(
    private readonly zip: ZipFile,
    private readonly entries: Entry[],
    readonly destination: string,
    private readonly resolver = getDefaultEntryResolver(),
    private readonly observer?: (content: Readable, path: string) => void,
  ) {
    super()
    this.to = destination
    // Each file that is being written adds a listener, so Node's warning about leaks would be false.
    setMaxListeners(0, this.#stop.signal)
  }

  protected override async runTask(): Promise<void> {
    const targets: [Entry, string][] = []
    this.total = 0
    for (const entry of this.entries) {
      targets.push([entry, resolveInside(this.destination, await this.resolver(entry))])
      this.total += entry.uncompressedSize
    }
    this.update(0)
    await this.#requireSpace()

    // Even on an error, this waits until no file is being written any more, so that cleaning up finds all files.
    await runWithLimit(targets, ([entry, target]) => this.#extract(entry, target))
  }

  /** Checks the free space first: an archive of a few megabytes can unpack to more than the disk can hold. */
  async #requireSpace() {
    await makeFolder(this.destination)
    const { bavail, bsize } = await statfs(this.destination)
    // Some network drives always report 0 free bytes.
    if (bavail === 0 || this.total <= bavail * bsize) return
    throw Object.assign(new InternalError('NoSpaceError', `${this.destination} has no room for ${this.total} bytes.`), { code: 'ENOSPC' })
  }

  async #extract(entry: Entry, target: string) {
    const { signal } = this.#stop
    signal.throwIfAborted()
    if (entry.fileName.endsWith('/')) {
      await makeFolder(target)
      return
    }
    await makeFolder(dirname(target))
    const content = await openEntryReadStream(this.zip, entry)
    this.observer?.(content, target)
    await pipeline(content, this.createMeter(), createWriteStream(target), { signal })
  }

  protected override async cancelTask(): Promise<void> {
    this.#stop.abort()
    this.zip.close()
    await this.ended
  }
}
