import { watch, type FSWatcher } from 'node:fs'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ResourceFile } from '#shared/resources/Resource'
import type { Logger } from '../../core/logs/Logger.ts'
import { shouldIgnoreFile } from '../files.ts'

/**
 * Reports that something may have changed in one of the folders, but not what: systems omit many details, above all for hard
 * links and for many changes at once.
 */
export class FolderWatcher {
  readonly #watchers = new Map<string, FSWatcher>()

  constructor(
    private readonly logger: Logger,
    private readonly onChange: (folder: string) => void,
  ) {}

  /** Watches exactly these folders from now on. A folder that was deleted and created again is watched anew. */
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
        // Windows reports the end of a watched folder as an error.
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
