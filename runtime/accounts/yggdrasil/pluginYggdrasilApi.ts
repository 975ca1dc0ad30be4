import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kClientToken } from '../../core/registry/clientToken.ts'
import { kUserTokenStorage, kYggdrasilAccountSystem, kYggdrasilSeriveRegistry } from '../keys.ts'
import { YggdrasilAccountSystem } from './YggdrasilAccountSystem.ts'
import { YggdrasilSeriveRegistry } from './YggdrasilSeriveRegistry.ts'

/** Lets players sign in at authentication servers of other operators. */
export async function pluginYggdrasilApi(app: LauncherApp) {
  const servers = new YggdrasilSeriveRegistry(app)
  const [clientToken, tokens] = await Promise.all([
    app.registry.get(kClientToken),
    app.registry.get(kUserTokenStorage),
    servers.load(),
  ])
  const accounts = new YggdrasilAccountSystem(app, app.getLogger('YggdrasilService'), clientToken, tokens, servers)
  app.registry.register(kYggdrasilSeriveRegistry, servers).register(kYggdrasilAccountSystem, accounts)
}
