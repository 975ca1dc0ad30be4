import type { LauncherAppUpdater } from './LauncherAppUpdater.ts'

function fail(): never {
  throw new Error('No update info found')
}

/** Takes the place of the updater if this build of the launcher has no update server. */
export const noUpdater: LauncherAppUpdater = {
  checkUpdateTask: fail,
  downloadUpdateTask: fail,
  installUpdateAndQuit: fail,
}
