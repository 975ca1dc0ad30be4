/*
 * Registers the updater and, with the user's consent in the settings, lets updates run by
 * themselves. A pending update is downloaded when either its status or the consent changes, and a
 * ready one is installed while the app shuts down. Without an update server, a substitute that
 * throws on use is registered.
 */
import { BaseServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { kFindService } from '../../core/services/findService.ts'
import { UPDATE_BASE_URL } from '../../network/services.ts'
import { DesktopUpdater } from './DesktopUpdater.ts'
import { kUpdater } from './LauncherAppUpdater.ts'
import { noUpdater } from './noUpdater.ts'
import { ProgramFolder } from './ProgramFolder.ts'

export async function pluginAutoUpdate(app: LauncherApp) {
  if (UPDATE_BASE_URL) await keepUpdated(app, new DesktopUpdater(app, ProgramFolder.ofProcess(), UPDATE_BASE_URL))
  else app.registry.register(kUpdater, noUpdater)
}

export async function keepUpdated(app: LauncherApp, updater: DesktopUpdater) {
  app.registry.register(kUpdater, updater)
  const settings = await app.registry.get(kSettings)
  /** Returns the update with this status, if it may be installed automatically. */
  const getUpdate = (status: typeof settings.updateStatus) => {
    // Read anew on every call, as both change while the launcher runs.
    const { updateInfo, updateStatus } = settings
    return updateStatus === status && updateInfo && updater.isFitForAutomaticUpdate(updateInfo) ? updateInfo : undefined
  }
  async function download() {
    if (!settings.autoDownload || !getUpdate('pending')) return
    const findService = await app.registry.get(kFindService)
    await (await findService(BaseServiceKey)).downloadUpdate().catch(app.getLogger('AutoUpdate').error)
  }
  settings.subscribe('updateStatusSet', download)
  settings.subscribe('autoDownloadSet', download)
  app.registryDisposer(async () => {
    // If installUpdateAndQuit has already handled this update, installAsar returns at once, as the
    // updater remembers it.
    const update = getUpdate('ready')
    if (settings.autoInstallOnAppQuit && update) await updater.installAsar(update).catch(app.getLogger('AutoUpdate').error)
  })
}
