import { relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'

/**
 * Follows some files of a folder: tells of each one that is there from the start, and whenever one appears, changes or
 * disappears. Ends when the folder itself is gone.
 * @param files their paths in the folder, with "/" between folders. These may come and go as well
 */
export function watchFiles(
  root: string,
  files: string[],
  onChange: (file: string, isThere: boolean) => unknown,
  onError: (error: Error) => void,
): FSWatcher {
  const getName = (path: string) => relative(root, path).replaceAll(sep, '/')
  const watcher = watch(root, {
    depth: Math.max(...files.map((file) => file.split('/').length)) - 1,
    ignorePermissionErrors: true,
    ignored(path) {
      const name = getName(path)
      return name !== '' && !files.some((file) => file === name || file.startsWith(`${name}/`))
    },
  })
  return watcher
    .on('add', (path) => onChange(getName(path), true))
    .on('change', (path) => onChange(getName(path), true))
    .on('unlink', (path) => onChange(getName(path), false))
    .on('unlinkDir', (path) => getName(path) === '' && watcher.close())
    .on('error', (error) => onError(error as Error))
}
