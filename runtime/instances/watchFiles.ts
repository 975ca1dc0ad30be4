import { relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import { isSamePath } from '../files/isSamePath.ts'

/**
 * Follows some files of a folder: tells of each one that is there from the start, and whenever one appears, changes or
 * disappears. Ends when the folder itself is gone.
 * @param files their paths in the folder, with "/" between folders, which may come and go as well. "*" stands for any
 * name, but not for a hidden one
 */
export function watchFiles(root: string, files: string[], onChange: (file: string, isThere: boolean) => unknown, onError: (error: Error) => void): FSWatcher {
  const patterns = files.map((file) => file.split('/'))
  const getNames = (path: string) => relative(root, path).split(sep)
  /** The names as they are asked for, if they are: where the disk ignores case, "Saves" is the game's "saves". */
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
    // The game writes in pieces, and the last of several quick changes may go untold.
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
