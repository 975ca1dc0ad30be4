import type { ResourceFile } from '#shared/resources/Resource'
import type { Logger } from '../../core/logs/Logger.ts'
import { getFile, getFiles } from '../files.ts'
import { isDistinctiveTime } from '../snapshots.ts'
import { AggregateExecutor } from './AggregateExecutor.ts'
import { FolderWatcher } from './FolderWatcher.ts'

/** Delay, in ms, between a sign of a change and the next comparison, and the maximum delay while signs keep coming. */
const LOOK_DELAY = 100
const LOOK_LIMIT = 500

/** Time, in ms, for which a rewritten file has to be unchanged before it is read. */
const SETTLE_TIME = 500

/** Interval, in ms, at which a missing folder is looked for. */
const MISSING_DELAY = 2000

export interface ChangedFile {
  file: ResourceFile
  /** Whether the file's content may have changed although the path and the time are the same. */
  isRewritten: boolean
  /** Previous path of the file, if it was renamed since the last comparison. */
  former?: string
}

/** Finds the changes in a folder by comparing its files with those of the last time. */
export class FolderChanges {
  /** All files of the folder by path, as they were when last reported as changed. */
  readonly #seen = new Map<string, ResourceFile>()
  /** Time of the last change inside each subfolder, by path. A subfolder's own time does not show all of them. */
  readonly #innerChanges = new Map<string, number>()
  readonly #watcher: FolderWatcher
  readonly #hints: AggregateExecutor<void, void>
  #isClosed = false

  /** @param onHint called when the folder may have changed */
  constructor(
    private readonly folder: string,
    logger: Logger,
    onHint: () => void,
  ) {
    this.#hints = new AggregateExecutor(
      () => {},
      () => !this.#isClosed && onHint(),
      LOOK_DELAY,
      LOOK_LIMIT,
    )
    this.#watcher = new FolderWatcher(logger, (path) => {
      if (path !== folder) this.#innerChanges.set(path, Date.now())
      this.hint()
    })
  }

  get paths(): string[] {
    return [...this.#seen.keys()]
  }

  hint() {
    this.#hints.push()
  }

  /** Makes the next comparison report this file as new. */
  forget(path: string) {
    this.#seen.delete(path)
  }

  /** Compares the folder with the last time. If it is missing, as after its disk was removed, all files are reported as gone. */
  async look(): Promise<{ isMissing: boolean; gone: string[]; changed: ChangedFile[] }> {
    const found = await this.#list()
    const files = found ?? []
    const present = new Set(files.map((file) => file.path))
    const gone = this.paths.filter((path) => !present.has(path))
    const goneByInode = new Map(gone.map((path) => [this.#seen.get(path)!.ino, path]))
    for (const path of gone) {
      this.#seen.delete(path)
      this.#innerChanges.delete(path)
    }
    const changed = files
      .filter((file) => this.#hasChanged(file))
      .map((file) => ({
        file,
        isRewritten: this.#innerChanges.has(file.path) || (this.#seen.has(file.path) && !isDistinctiveTime(file.mtime)),
        former: goneByInode.get(file.ino),
      }))
    for (const { file } of changed) {
      this.#seen.set(file.path, file)
      this.#innerChanges.delete(file.path)
    }
    return { isMissing: !found, gone, changed }
  }

  close() {
    this.#isClosed = true
    this.#watcher.close()
  }

  async #list(): Promise<ResourceFile[] | undefined> {
    const self = await getFile(this.folder)
    if (!self) {
      this.#watcher.close()
      this.#hintAfter(MISSING_DELAY)
      return undefined
    }
    // Watches the folder before listing it, so that no change in between is missed.
    this.#watch([self, ...this.#seen.values()])
    const files = await getFiles(this.folder)
    this.#watch([self, ...files])
    return files
  }

  #watch(files: ResourceFile[]) {
    if (!this.#isClosed) this.#watcher.watch(files.filter((file) => file.isDirectory))
  }

  #hasChanged(file: ResourceFile): boolean {
    const before = this.#seen.get(file.path)
    if (!before) return true
    const innerChange = this.#innerChanges.get(file.path)
    if (!innerChange && isUnchanged(before, file)) return false
    const quietTime = Date.now() - Math.max(file.mtime, innerChange ?? 0)
    // Some files have a time in the future, and would never count as unchanged for long enough.
    if (quietTime < 0 || quietTime >= SETTLE_TIME) return true
    this.#hintAfter(SETTLE_TIME - quietTime)
    return false
  }

  #hintAfter(delay: number) {
    setTimeout(() => this.hint(), delay).unref()
  }
}

export const isUnchanged = (a: ResourceFile, b: ResourceFile) =>
  a.ino === b.ino && a.mtime === b.mtime && a.size === b.size && (isDistinctiveTime(a.mtime) || a.ctime === b.ctime)
