/*
 * Builds the Microsoft account system from its clients and registers it for the rest of the app.
 * The Mojang client is registered before the first await, the account system only once the token
 * storage and the OpenID client are there.
 */
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kMicrosoftAccountSystem, kUserTokenStorage } from '../keys.ts'
import { OpenIdClient } from '../openId/OpenIdClient.ts'
import { MicrosoftAccountSystem } from './MicrosoftAccountSystem.ts'
import { MicrosoftAuthenticator } from './MicrosoftAuthenticator.ts'
import { MicrosoftOAuthClient } from './MicrosoftOAuthClient.ts'
import { MojangClient } from './MojangClient.ts'

export async function pluginOfficialUserApi(app: LauncherApp) {
  // Looks up `app.fetch` at each request, so a replacement made later takes effect.
  const send: typeof fetch = (...request) => app.fetch(...request)
  const mojang = new MojangClient(send)
  app.registry.register(MojangClient, mojang)
  const [tokens, openId] = await Promise.all([app.registry.get(kUserTokenStorage), app.registry.getOrCreate(OpenIdClient)])
  const logger = app.getLogger('OfficialUserSystem')
  const oauth = new MicrosoftOAuthClient(app, logger, openId)
  const accounts = new MicrosoftAccountSystem(app, logger, tokens, oauth, new MicrosoftAuthenticator(send), mojang)
  app.registry.register(kMicrosoftAccountSystem, accounts)
}
