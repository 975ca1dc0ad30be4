import type { ResourceFile } from '#shared/resources/Resource'
import type { Logger } from '../../core/logs/Logger.ts'
import { getFile, getFiles } from '../files.ts'
import { isTellingTime } from '../snapshots.ts'
import { AggregateExecutor } from './AggregateExecutor.ts'
import { FolderWatcher } from './FolderWatcher.ts'

/** A look follows so long after the last hint, and while hints keep coming, as often as the limit says. */
const LOOK_DELAY = 100
const LOOK_LIMIT = 500

/** What is being written again is left alone until nothing has happened to it for so long. */
const SETTLE_TIME = 500

/** How often a folder that is not there is looked for. */
const MISSING_DELAY = 2000

export interface ChangedFile {
  file: ResourceFile
  /** Whether the content may be new, although place and time are not. */
  isRewritten: boolean
  /** The path that the file had at the last look, if it has got another name since. */
  former?: string
}

/** What happens to the entries of a folder, found by comparing each look at the folder with the one before. */
export class FolderChanges {
  /** Every entry as it was when it was last found changed, by path. */
  readonly #seen = new Map<string, ResourceFile>()
  /** When something last happened inside of entries that are folders. Their own times say little of that. */
  readonly #innerChanges = new Map<string, number>()
  readonly #watcher: FolderWatcher
  readonly #hints: AggregateExecutor<void, void>
  #isClosed = false

  /** @param onHint is called when another look may find something */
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

  /** Asks for another look. */
  hint() {
    this.#hints.push()
  }

  /** Lets the next look take an entry for new. */
  forget(path: string) {
    this.#seen.delete(path)
  }

  /** Compares the folder with the last look at it. Without the folder, as when its disk is away, everything is gone. */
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
        isRewritten: this.#innerChanges.has(file.path) || (this.#seen.has(file.path) && !isTellingTime(file.mtime)),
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
    // Before the list is made, so that nothing can happen between the two unseen.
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
    // Some times lie in the future.
    if (quietTime < 0 || quietTime >= SETTLE_TIME) return true
    this.#hintAfter(SETTLE_TIME - quietTime)
    return false
  }

  #hintAfter(delay: number) {
    setTimeout(() => this.hint(), delay).unref()
  }
}

/** Whether two looks found the same file with the same content. */
export const isUnchanged = (a: ResourceFile, b: ResourceFile) =>
  a.ino === b.ino && a.mtime === b.mtime && a.size === b.size && (isTellingTime(a.mtime) || a.ctime === b.ctime)
