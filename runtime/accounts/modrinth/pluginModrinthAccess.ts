import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kModrinthAccount, ModrinthAccount } from './ModrinthAccount.ts'

/** Keeps the user's Modrinth account, and takes what the browser brings of its sign-in. */
export function pluginModrinthAccess(app: LauncherApp) {
  const account = new ModrinthAccount(app)
  app.registry.register(kModrinthAccount, account)

  app.protocol.registerHandler('tarq', ({ request: { url }, response }) => {
    if (url.host !== 'launcher' || url.pathname !== '/modrinth-auth' || !account.receiveRedirect(url)) return
    response.status = 200
    response.headers['content-type'] = 'text/html'
    response.body = app.controller.getLoginSuccessHTML()
  })
}
