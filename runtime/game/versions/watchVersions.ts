import { basename, dirname, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'

/**
 * Tells of every JSON file that appears, changes or disappears in the folder of a version, once it is written to its end.
 * What is there from the start is not told.
 */
export function watchVersions(root: string, onChange: (id: string, file: string) => void): FSWatcher {
  const report = (path: string) => onChange(basename(dirname(path)), basename(path))
  // From above, because the folder itself may be deleted and made anew.
  const parent = dirname(root)
  return watch(parent, {
    depth: 2,
    ignoreInitial: true,
    ignorePermissionErrors: true,
    awaitWriteFinish: { stabilityThreshold: 300, pollInterval: 100 },
    ignored(path) {
      const [top, folder = '', file] = relative(parent, path).split(sep)
      return (!!top && top !== basename(root)) || folder.startsWith('.') || (!!file && !file.endsWith('.json'))
    },
  })
    .on('add', report)
    .on('change', report)
    .on('unlink', report)
}
