import { join } from 'node:path'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kSettings } from '../core/registry/keys.ts'
import { createFetch } from './createFetch.ts'
import { DownloadThreads } from './download/DownloadThreads.ts'
import { startDownloadThreads } from './download/startDownloadThreads.ts'
import { kDownloadOptions, kNetworkInterface } from './keys.ts'
import { DEFAULT_CONNECTION_LIMIT, NetworkAgent } from './NetworkAgent.ts'
import { RangePolicy } from './RangePolicy.ts'

/** Connects the launcher with the network, by the user's settings. */
export async function pluginNetworkInterface(app: LauncherApp) {
  const agent = new NetworkAgent(app.userAgent)
  const threads = new DownloadThreads(startDownloadThreads(app, join(import.meta.dirname, 'workers/downloadWorker.js')))
  app.fetch = createFetch(agent.pools, app.userAgent)
  app.registry.register(kDownloadOptions, { rangePolicy: new RangePolicy(agent), dispatcher: agent, threads, headers: {} })
  app.registry.register(kNetworkInterface, {
    getDownloadAgentStatus: () => sumByOrigin([agent.pools.getStatus(), ...threads.getStatus()]),
    async destroyPool(origin) {
      threads.removePool(origin)
      await agent.pools.remove(origin)
    },
  })

  const settings = await app.registry.get(kSettings)
  let proxy = ''
  const follow = () => {
    const connectionLimit = settings.maxSockets > 0 ? settings.maxSockets : DEFAULT_CONNECTION_LIMIT
    const wanted = settings.httpProxyEnabled ? settings.httpProxy || process.env.HTTPS_PROXY || process.env.https_proxy || '' : ''
    if (!wanted || isHttpUrl(wanted)) proxy = wanted
    // A password stands before the "@".
    else app.getLogger('Network').warn(`Fail to set url as it's not a valid url ${wanted.replace(/.*@/, '***@')}`)
    agent.configure({ connectionLimit, proxy })
    threads.configure({ connectionLimit, proxy })
  }
  follow()
  settings.subscribe('maxSocketsSet', follow).subscribe('httpProxySet', follow).subscribe('httpProxyEnabledSet', follow)
}

function sumByOrigin(all: Record<string, PoolStatus>[]): Record<string, PoolStatus> {
  const sums: Record<string, PoolStatus> = {}
  for (const [origin, status] of all.flatMap((pools) => Object.entries(pools))) {
    const sum = (sums[origin] ??= { connected: 0, free: 0, pending: 0, queued: 0, running: 0, size: 0 })
    for (const name of Object.keys(sum) as (keyof PoolStatus)[]) sum[name] += status[name]
  }
  return sums
}
