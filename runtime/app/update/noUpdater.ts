import type { LauncherAppUpdater } from './LauncherAppUpdater.ts'

function fail(): never {
  throw new Error('No update info found')
}

/** Used if this build of the launcher has no update server. */
export const noUpdater: LauncherAppUpdater = {
  checkUpdateTask: fail,
  downloadUpdateTask: fail,
  installUpdateAndQuit: fail,
}
