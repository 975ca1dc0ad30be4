import { watch, type FSWatcher } from 'node:fs'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ResourceFile } from '#shared/resources/Resource'
import type { Logger } from '../../core/logs/Logger.ts'
import { shouldIgnoreFile } from '../files.ts'

/**
 * Tells when something may have happened to the entries of some folders. It does not tell what: systems leave out much of
 * that, above all about files with several names and about many changes at once.
 */
export class FolderWatcher {
  readonly #watchers = new Map<string, FSWatcher>()

  constructor(
    private readonly logger: Logger,
    private readonly onChange: (folder: string) => void,
  ) {}

  /** Watches exactly these folders from now on. One that was made anew under its old name counts as another. */
  watch(folders: ResourceFile[]) {
    const wanted = new Map(folders.map((folder) => [`${folder.ino} ${folder.path}`, folder.path]))
    for (const key of this.#watchers.keys()) if (!wanted.has(key)) this.#forget(key)
    for (const [key, path] of wanted) if (!this.#watchers.has(key)) this.#start(key, path)
  }

  close() {
    this.watch([])
  }

  #start(key: string, path: string) {
    try {
      const watcher = watch(path, { persistent: false }, (_event, name) => {
        if (!name || !shouldIgnoreFile(name)) this.onChange(path)
      })
      watcher.on('error', () => {
        // On Windows, this is how the end of a folder shows.
        this.#forget(key)
        this.onChange(path)
      })
      this.#watchers.set(key, watcher)
    } catch (cause) {
      this.logger.warn(new AnyError('ResourceWatchError', 'Error in resource watch', { cause }))
    }
  }

  #forget(key: string) {
    this.#watchers.get(key)?.close()
    this.#watchers.delete(key)
  }
}
