import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { KeyringError } from '../../core/secrets/SecretStorage.ts'

/** Shows the user that the system's keyring is missing or locked. */
export function pluginMissingKeyring(app: LauncherApp) {
  app.logEmitter.on('failure', async (_destination, _tag, error) => {
    if (!(error instanceof KeyringError)) return
    const settings = await app.registry.get(kSettings)
    settings.missingKeyringSet(true)
  })
}
