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

/** Number of files that the export writes at once. */
const CONCURRENCY = 4

/** Exports a server to a folder of this machine. */
export class FSInstanceExporter extends InstanceExporter {
  readonly #limit = pLimit(CONCURRENCY)
  #writes: Promise<void>[] = []
  #progress = 0
  #total = 0

  /** @param next called before each file. Throws to cancel the export */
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
      // The next export recognises an unchanged file by its time. Some disks do not allow to set it.
      await utimes(path, atime, mtime).catch(() => {})
      this.#progress += size
      this.onProgress(size, this.#progress, this.#total)
    }
    // The file is replaced, not overwritten: it may be a hard link to a file of an instance.
    this.#write(to, (path) => replaceBy(path, copy))
  }

  protected override emitFile(path: string, content: string) {
    // The file is replaced as a whole, so that the old one stays if the disk is full.
    this.#write(path, (target) => replaceFile(target, content, { mode: 0o755 }))
  }

  protected override async end() {
    const writes = this.#writes
    this.#writes = []
    // Wait for all writes before an error is thrown, so that none continues after that.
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
