import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kModrinthAccount, ModrinthAccount } from './ModrinthAccount.ts'

/** Keeps the user's Modrinth account. */
export function pluginModrinthAccess(app: LauncherApp) {
  app.registry.register(kModrinthAccount, new ModrinthAccount(app))
}
