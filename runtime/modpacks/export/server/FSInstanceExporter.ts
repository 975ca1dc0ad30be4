import { copyFile, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import pLimit from 'p-limit'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { makeFolder } from '../../../files/makeFolder.ts'
import { InstanceExporter } from './InstanceExporter.ts'

/** How many files are copied at once. */
const CONCURRENCY = 16

/** Writes a server into a folder of this machine. */
export class FSInstanceExporter extends InstanceExporter {
  readonly #limit = pLimit(CONCURRENCY)
  readonly #writes: Promise<void>[] = []

  constructor(app: LauncherApp, dataRoot: string, private readonly outputFolder: string) {
    super(app, dataRoot)
  }

  protected override copyFile(from: string, to: string) {
    this.#write(to, (path) => copyFile(from, path))
  }

  protected override emitFile(path: string, content: string) {
    this.#write(path, (target) => writeFile(target, content, { mode: 0o755 }))
  }

  protected override async end() {
    // Nothing may go on writing after a failure was told.
    await Promise.allSettled(this.#writes)
    await Promise.all(this.#writes)
  }

  #write(path: string, write: (target: string) => Promise<void>) {
    const target = join(this.outputFolder, path)
    const writing = this.#limit(async () => {
      await makeFolder(dirname(target))
      await write(target)
    })
    writing.catch(() => {})
    this.#writes.push(writing)
  }
}
