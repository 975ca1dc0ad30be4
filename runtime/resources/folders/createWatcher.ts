import { basename, join, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { AnyError } from '#shared/exceptions/AnyError'
import type { Logger } from '../../core/logs/Logger.ts'
import { isResourceName, shouldIgnoreFile } from '../files.ts'

export interface FolderListeners {
  /** Something appeared in the folder or is gone. */
  onPresence(path: string): void
  /** Something in the folder is being changed; a folder also by what happens to the entries directly in it. */
  onChange(path: string): void
  /** The folder itself was deleted or made anew. */
  onRoot(): void
  /** From now on every change is told. Earlier ones may have been missed. */
  onReady(): void
}

/** Tells of changes in a folder, and in the folders directly in it. */
export function createWatcher(folder: string, logger: Logger, listeners: FolderListeners): FSWatcher {
  return watch(folder, {
    depth: 1,
    ignoreInitial: true,
    ignorePermissionErrors: true,
    ignored: (path) => path !== folder && shouldIgnoreFile(basename(path)),
  })
    .on('all', (event, path) => {
      const [name, ...inner] = relative(folder, path).split(sep)
      if (!name) listeners.onRoot()
      else if (!isResourceName(name)) return
      else if (event === 'change' || event === 'addDir' || inner.length > 0) listeners.onChange(join(folder, name))
      else listeners.onPresence(join(folder, name))
    })
    .on('ready', listeners.onReady)
    .on('error', (cause) => logger.warn(new AnyError('ResourceWatchError', 'Error in resource watch', { cause })))
}
