import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { PoolStatus } from '#shared/network/PoolStatus'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { whenFirstPageShown } from '../core/whenFirstPageShown.ts'
import { createFetch } from './createFetch.ts'
import { DownloadThreads } from './download/DownloadThreads.ts'
import { startDownloadThreads } from './download/startDownloadThreads.ts'
import { followNetworkSettings } from './followNetworkSettings.ts'
import { kDownloadOptions, kNetworkInterface } from './keys.ts'
import { DEFAULT_CONNECTION_LIMIT, NetworkAgent } from './NetworkAgent.ts'
import { RangePolicy } from './RangePolicy.ts'

/** Maximum time that the first request waits for the first page, in ms. */
const FIRST_PAGE_TIMEOUT = 1000

/** Provides `app.fetch` and the connections of downloads. */
export async function pluginNetworkInterface(app: LauncherApp) {
  const agent = new NetworkAgent(app.userAgent)
  /** Connections of all other requests, which do not wait for downloads. */
  const others = new NetworkAgent(app.userAgent)
  const workers = startDownloadThreads(app, join(import.meta.dirname, 'workers/downloadWorker.js'))
  const threads = new DownloadThreads(workers, app.getLogger('undici', 'undici').warn)
  app.registry.register(kDownloadOptions, { rangePolicy: new RangePolicy(agent), dispatcher: agent, threads, headers: {} })
  app.registry.register(kNetworkInterface, {
    getDownloadAgentStatus: () => sumByOrigin([agent.pools.getStatus(), ...threads.getStatus()]),
    async destroyPool(origin) {
      threads.removePool(origin)
      await Promise.all([agent, others].map(({ pools }) => pools.remove(origin)))
    },
  })

  const following = followNetworkSettings(app, (settings) => {
    for (const each of [agent, threads]) each.configure(settings)
    others.configure({ ...settings, connectionLimit: DEFAULT_CONNECTION_LIMIT })
  })
  const send = createFetch(others.pools, app.userAgent)
  const isPageThere = Promise.race([whenFirstPageShown(app), sleep(FIRST_PAGE_TIMEOUT, undefined, { ref: false })])
  app.fetch = async (...request) => {
    // The first connection blocks the process for a moment, and would delay the first page.
    const [lookAtSystem] = await Promise.all([following, isPageThere])
    await lookAtSystem()
    return send(...request)
  }
  await following
}

function sumByOrigin(all: Record<string, PoolStatus>[]): Record<string, PoolStatus> {
  const sums: Record<string, PoolStatus> = {}
  for (const [origin, status] of all.flatMap((pools) => Object.entries(pools))) {
    const sum = (sums[origin] ??= { connected: 0, free: 0, pending: 0, queued: 0, running: 0, size: 0 })
    for (const name of Object.keys(sum) as (keyof PoolStatus)[]) sum[name] += status[name]
  }
  return sums
}
