import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { DamagedFileError } from '../../files/setAside.ts'

/** Shows the user every stored file that could not be read. */
export function pluginDamagedFiles(app: LauncherApp) {
  app.logEmitter.on('failure', async (_destination, _tag, error) => {
    if (!(error instanceof DamagedFileError)) return
    const settings = await app.registry.get(kSettings)
    settings.damagedFileAdd(error.copy)
  })
}
