import { isHttpUrl } from '#shared/util/isHttpUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kSettings } from '../core/registry/keys.ts'
import { DEFAULT_CONNECTION_LIMIT, type NetworkSettings } from './NetworkAgent.ts'

/** How long it counts what the proxy of the system is, in milliseconds: other programs switch it on and off. */
const PROXY_LIFETIME = 30_000
/** What is reached without a proxy, whatever the system says: to a proxy, these names mean another machine. */
const OWN_MACHINE = ['localhost', '127.*', '[::1]']

/**
 * Configures those who open connections, now and whenever the user changes something. While the launcher has no proxy of
 * its own, that of the system holds.
 * @returns looks whether the system has another proxy by now
 */
export async function followNetworkSettings(app: LauncherApp, configure: (settings: NetworkSettings) => void): Promise<() => Promise<void>> {
  const settings = await app.registry.get(kSettings)
  let system = await app.host.getProxy()
  let look = { time: performance.now(), end: Promise.resolve() }
  let proxy: Omit<NetworkSettings, 'connectionLimit'> = { proxy: '' }

  function follow() {
    const own = settings.httpProxyEnabled && settings.httpProxy
    const wanted = own || system.address
    if (!wanted || isHttpUrl(wanted)) proxy = { proxy: wanted, proxyExceptions: own ? OWN_MACHINE : [...OWN_MACHINE, ...system.exceptions] }
    // A password stands before the "@".
    else app.getLogger('Network').warn(`Fail to set url as it's not a valid url ${wanted.replace(/.*@/, '***@')}`)
    configure({ connectionLimit: settings.maxSockets > 0 ? settings.maxSockets : DEFAULT_CONNECTION_LIMIT, ...proxy })
  }

  async function lookAtSystem() {
    const found = await app.host.getProxy()
    const hasChanged = JSON.stringify(found) !== JSON.stringify(system)
    system = found
    if (hasChanged) follow()
  }

  // First of all: whatever is wrong with a setting, the user can mend it.
  settings.subscribe('maxSocketsSet', follow).subscribe('httpProxySet', follow).subscribe('httpProxyEnabledSet', follow)
  follow()
  return () => {
    if (performance.now() - look.time > PROXY_LIFETIME) look = { time: performance.now(), end: lookAtSystem() }
    return look.end
  }
}
