import { relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { isSamePath } from '../files/isSamePath.ts'

/**
 * Follows some files of a folder: tells of each one that is there from the start, and whenever one appears, changes or
 * disappears. Ends when the folder itself is gone.
 * @param files their paths in the folder, with "/" between folders, which may come and go as well. "*" stands for any
 * name, but not for a hidden one
 */
export function watchFiles(
  root: string,
  files: string[],
  onChange: (file: string, isThere: boolean) => unknown,
  onError: (error: Error) => void,
): FSWatcher {
  const patterns = files.map((file) => file.split('/'))
  const getNames = (path: string) => relative(root, path).split(sep)
  const report = (isThere: boolean) => (path: string) => void onChange(getNames(path).join('/'), isThere)

  const watcher = watch(root, {
    depth: Math.max(...patterns.map(({ length }) => length)) - 1,
    ignorePermissionErrors: true,
    // The game writes in pieces, and the last of several quick changes may go untold.
    awaitWriteFinish: { stabilityThreshold: 100, pollInterval: 50 },
    ignored(path) {
      const names = getNames(path)
      const isMatch = (pattern: string[]) =>
        names.every((name, depth) => pattern[depth] === name || (pattern[depth] === '*' && !name.startsWith('.')))
      return !isSamePath(path, root) && !patterns.some(isMatch)
    },
  })
  return watcher
    .on('add', report(true))
    .on('change', report(true))
    .on('unlink', report(false))
    .on('unlinkDir', (path) => isSamePath(path, root) && watcher.close())
    .on('error', (error) => onError(error as Error))
}
