import { readFile, stat, unlink, utimes } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import pLimit from 'p-limit'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import type { Next } from '../../../core/tasks/FileWork.ts'
import { copyFile } from '../../../files/copyFile.ts'
import { getLinkTarget, replaceBy } from '../../../files/links.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { handleOnlyNotFound } from '../../../files/presence.ts'
import { replaceFile } from '../../../files/replaceFile.ts'
import { getFileState } from './earlierExport.ts'
import { InstanceExporter } from './InstanceExporter.ts'

/** How many files are written at once. */
const CONCURRENCY = 4

/** Writes a server into a folder of this machine. */
export class FSInstanceExporter extends InstanceExporter {
  readonly #limit = pLimit(CONCURRENCY)
  #writes: Promise<void>[] = []
  #progress = 0
  #total = 0

  /** @param next is called before each file, and ends the export by failing */
  constructor(
    app: LauncherApp,
    dataRoot: string,
    private readonly outputFolder: string,
    private readonly next: Next,
  ) {
    super(app, dataRoot)
  }

  protected override copyFile(from: string, to: string) {
    const looking = stat(from).then((stats) => {
      this.#total += stats.size
      return stats
    })
    looking.catch(() => {})
    const copy = async (path: string) => {
      const { size, atime, mtime } = await looking
      await copyFile(from, path)
      // By its time, the next export knows the file again. Not every disk lets it be set.
      await utimes(path, atime, mtime).catch(() => {})
      this.#progress += size
      this.onProgress(size, this.#progress, this.#total)
    }
    // The file that is there may be one that games have, too.
    this.#write(to, (path) => replaceBy(path, copy))
  }

  protected override emitFile(path: string, content: string) {
    // On a full disk, the last one stays.
    this.#write(path, (target) => replaceFile(target, content, { mode: 0o755 }))
  }

  protected override async end() {
    const writes = this.#writes
    this.#writes = []
    // Nothing may go on writing after a failure was told.
    await Promise.allSettled(writes)
    await Promise.all(writes)
  }

  protected override async look(path: string) {
    const stats = await stat(join(this.outputFolder, path)).catch(handleOnlyNotFound)
    return stats && getFileState(stats)
  }

  protected override async isBorrowed(folder: string) {
    return !!(await getLinkTarget(join(this.outputFolder, folder)))
  }

  protected override read(path: string) {
    return readFile(join(this.outputFolder, path)).catch(handleOnlyNotFound)
  }

  protected override remove(path: string) {
    return unlink(join(this.outputFolder, path)).catch(handleOnlyNotFound)
  }

  #write(path: string, write: (target: string) => Promise<void>) {
    const target = join(this.outputFolder, path)
    const writing = this.#limit(async () => {
      await this.next()
      await makeFolder(dirname(target))
      await write(target)
    })
    writing.catch(() => {})
    this.#writes.push(writing)
  }
}
