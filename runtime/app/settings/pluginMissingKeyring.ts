/*
 * Turns a logged keyring failure into a flag in the shared settings, and ignores failures of other
 * kinds.
 */
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kSettings } from '../../core/registry/keys.ts'
import { KeyringError } from '../../core/secrets/SecretStorage.ts'

export function pluginMissingKeyring(app: LauncherApp) {
  app.logEmitter.on('failure', async (_destination, _tag, error) => {
    if (!(error instanceof KeyringError)) return
    const settings = await app.registry.get(kSettings)
    settings.missingKeyringSet(true)
  })
}
