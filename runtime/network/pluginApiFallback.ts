import type { LauncherApp } from '../core/LauncherApp.ts'
import { CURSEFORGE_API, CURSEFORGE_API_KEY } from './services.ts'

/** Adds the launcher's key to what pages ask of CurseForge. */
export function pluginApiFallback(app: LauncherApp) {
  const { host } = new URL(CURSEFORGE_API)
  app.protocol.registerHandler('https', ({ request }) => {
    if (request.url.host === host && CURSEFORGE_API_KEY) request.headers['x-api-key'] = CURSEFORGE_API_KEY
  })
}
