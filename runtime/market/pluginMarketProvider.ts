/*
 * Creates the clients of both markets over one relay `fetch`, so that their requests pass through
 * the app's protocol handlers, and registers them singly as well as together in a
 * `MarketProvider`.
 */
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { createRelayFetch } from './createRelayFetch.ts'
import { kMarketProvider, MarketProvider } from './MarketProvider.ts'

export function pluginMarketProvider(app: LauncherApp) {
  const fetch = createRelayFetch(app.protocol)
  const clients = { modrinth: new ModrinthV2Client({ fetch }), curseforge: new CurseforgeV1Client('', { fetch }) }
  app.registry
    .register(ModrinthV2Client, clients.modrinth)
    .register(CurseforgeV1Client, clients.curseforge)
    .register(kMarketProvider, new MarketProvider(app, clients))
}
