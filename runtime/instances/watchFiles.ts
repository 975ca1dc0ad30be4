import { relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { isSamePath } from '../files/isSamePath.ts'

/**
 * Watches some files of a folder. Reports each one that exists at the start, and each that appears, changes or disappears later.
 * Ends when the folder is deleted.
 * @param files paths in the folder, with "/". Their parent folders may appear later. "*" stands for any name that is not hidden
 */
export function watchFiles(root: string, files: string[], onChange: (file: string, isThere: boolean) => unknown, onError: (error: Error) => void): FSWatcher {
  const patterns = files.map((file) => file.split('/'))
  const getNames = (path: string) => relative(root, path).split(sep)
  /** Splits a path into names as in the watched paths, as some disks ignore case. Undefined if the path is not watched. */
  function recognise(path: string) {
    const names = getNames(path)
    const isMatch = (pattern: string[]) =>
      names.every((name, depth) => (pattern[depth] === '*' ? !name.startsWith('.') : isSamePath(pattern[depth] ?? '', name)))
    return patterns
      .find(isMatch)
      ?.slice(0, names.length)
      .map((name, depth) => (name === '*' ? names[depth]! : name))
  }
  const report = (isThere: boolean) => (path: string) => void onChange(recognise(path)!.join('/'), isThere)

  const watcher = watch(root, {
    depth: Math.max(...patterns.map(({ length }) => length)) - 1,
    ignorePermissionErrors: true,
    // The game writes files in several steps. Without this delay, the last of several quick changes may also be missed.
    awaitWriteFinish: { stabilityThreshold: 100, pollInterval: 50 },
    ignored: (path) => !isSamePath(path, root) && !recognise(path),
  })
  return watcher
    .on('add', report(true))
    .on('change', report(true))
    .on('unlink', report(false))
    .on('unlinkDir', (path) => isSamePath(path, root) && watcher.close())
    .on('error', (error) => onError(error as Error))
}
