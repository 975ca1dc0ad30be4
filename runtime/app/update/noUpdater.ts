import type { LauncherAppUpdater } from './LauncherAppUpdater.ts'

function fail(): never {
  throw new Error('No update info found')
}

/** Stands in for an updater as long as there is no place to get newer versions from. */
export const noUpdater: LauncherAppUpdater = {
  checkUpdateTask: fail,
  downloadUpdateTask: fail,
  installUpdateAndQuit: fail,
}
