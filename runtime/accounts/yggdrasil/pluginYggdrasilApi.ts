/*
 * Builds the sign-in at authentication servers and registers its two parts; the account system
 * works on the same server list that others get from the registry.
 */
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kClientToken } from '../../core/registry/clientToken.ts'
import { kUserTokenStorage, kYggdrasilAccountSystem, kYggdrasilSeriveRegistry } from '../keys.ts'
import { OpenIdClient } from '../openId/OpenIdClient.ts'
import { YggdrasilAccountSystem } from './YggdrasilAccountSystem.ts'
import { YggdrasilOCIDAuthClient } from './YggdrasilOCIDAuthClient.ts'
import { YggdrasilSeriveRegistry } from './YggdrasilSeriveRegistry.ts'

export async function pluginYggdrasilApi(app: LauncherApp) {
  const servers = new YggdrasilSeriveRegistry(app)
  // The result of `servers.load()` is not unpacked, but waiting for it means that neither part is
  // registered before the list has loaded.
  const [clientToken, tokens, openId] = await Promise.all([
    app.registry.get(kClientToken),
    app.registry.get(kUserTokenStorage),
    app.registry.getOrCreate(OpenIdClient),
    servers.load(),
  ])
  const logger = app.getLogger('YggdrasilService')
  const accounts = new YggdrasilAccountSystem(app, logger, clientToken, tokens, servers, new YggdrasilOCIDAuthClient(openId))
  app.registry.register(kYggdrasilSeriveRegistry, servers).register(kYggdrasilAccountSystem, accounts)
}
