import { basename, dirname, relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'

/**
 * Reports every JSON file that is added, changed or deleted in a version's folder, once it is completely written. Does not report
 * files that exist at the start.
 */
export function watchVersions(root: string, onChange: (id: string, file: string) => void): FSWatcher {
  const report = (path: string) => onChange(basename(dirname(path)), basename(path))
  // Watches the parent folder, as the folder of versions itself may be deleted and created again.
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
