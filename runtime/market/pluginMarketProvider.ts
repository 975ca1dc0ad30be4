import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { createRelayFetch } from './createRelayFetch.ts'

/** Lets the services ask the markets, and install what users pick there. */
export function pluginMarketProvider(app: LauncherApp) {
  const fetch = createRelayFetch(app.protocol)
  app.registry.register(ModrinthV2Client, new ModrinthV2Client({ fetch }))
  app.registry.register(CurseforgeV1Client, new CurseforgeV1Client('', { fetch }))
}
