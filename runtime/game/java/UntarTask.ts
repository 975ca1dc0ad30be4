import { createReadStream, createWriteStream } from 'node:fs'
import { stat, symlink } from 'node:fs/promises'
import { dirname, relative, resolve } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { createGunzip } from 'node:zlib'
import { extract, type Extract } from 'tar-stream'
import { StreamTask } from '../../core/tasks/StreamTask.ts'
import { copyPassively } from '../../files/copyPassively.ts'
import { isWithoutLinks } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { isInside } from '../../files/resolveInside.ts'

/** Unpacks a tar archive into an empty folder. Skips entries and links that lead outside of the folder. */
export class UntarTask extends StreamTask {
  readonly #stop = new AbortController()

  /** @param getName returns the path at which an entry of the archive is unpacked, relative to the folder */
  constructor(
    readonly archive: string,
    readonly destination: string,
    private readonly getName: (entryName: string) => string,
  ) {
    super()
    this.from = archive
    this.to = destination
  }

  protected override async runTask(): Promise<void> {
    this.total = (await stat(this.archive)).size
    const entries = extract()
    const { signal } = this.#stop
    const [links] = await Promise.all([
      this.#writeFiles(entries),
      pipeline(createReadStream(this.archive), this.createMeter(), createGunzip(), entries, { signal }),
    ])
    // Links are created last, when all folders exist. A link can then not redirect the path of another entry to the outside.
    for (const [path, target] of links) await linkOrCopy(target, path)
  }

  /**
   * Unpacks the files of the archive.
   * @returns the path of each link, with its target
   */
  async #writeFiles(entries: Extract): Promise<Map<string, string>> {
    const links = new Map<string, string>()
    for await (const entry of entries) {
      const { name, type, mode, linkname } = entry.header
      const path = resolve(this.destination, this.getName(name))
      if (isInside(this.destination, path)) {
        await makeFolder(type === 'directory' ? path : dirname(path))
        if (type === 'file') {
          await pipeline(entry, createWriteStream(path, { mode: mode & 0o100 ? 0o755 : 0o644 }))
        } else if (type === 'symlink') {
          const target = resolve(dirname(path), linkname)
          if (isInside(this.destination, target)) links.set(path, target)
        }
      }
      entry.resume()
    }
    return links
  }

  protected override async cancelTask(): Promise<void> {
    this.#stop.abort()
    await this.ended
  }
}

async function linkOrCopy(target: string, path: string) {
  try {
    await symlink(relative(dirname(path), target), path)
  } catch (error) {
    if (!isWithoutLinks(error)) throw error
    // Without links, the target is copied. A copy of a folder into itself would never end.
    if (!isInside(target, path)) await copyPassively(target, path)
  }
}
