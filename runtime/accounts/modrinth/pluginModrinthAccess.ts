/*
 * Registers one `ModrinthAccount` per app, which reads its stored token on first use.
 */
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kModrinthAccount, ModrinthAccount } from './ModrinthAccount.ts'

export function pluginModrinthAccess(app: LauncherApp) {
  app.registry.register(kModrinthAccount, new ModrinthAccount(app))
}
