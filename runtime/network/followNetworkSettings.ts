import { isHttpUrl } from '#shared/util/isHttpUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { kSettings } from '../core/registry/keys.ts'
import { DEFAULT_CONNECTION_LIMIT, type NetworkSettings } from './NetworkAgent.ts'

/** How long the system's proxy is cached, in ms. Other programs switch it on and off. */
const PROXY_LIFETIME = 30_000
/** Hosts that are never reached through a proxy, as these names would mean the proxy's own machine. */
const OWN_MACHINE = ['localhost', '127.*', '[::1]']

/**
 * Configures the connections now and after each change of the settings. The system's proxy applies if the settings have none.
 * @returns function that looks for a change of the system's proxy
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
    // In the proxy's URL, the part before the "@" may contain a password.
    else app.getLogger('Network').warn(`Fail to set url as it's not a valid url ${wanted.replace(/.*@/, '***@')}`)
    configure({ connectionLimit: settings.maxSockets > 0 ? settings.maxSockets : DEFAULT_CONNECTION_LIMIT, ...proxy })
  }

  async function lookAtSystem() {
    const found = await app.host.getProxy()
    const hasChanged = JSON.stringify(found) !== JSON.stringify(system)
    system = found
    if (hasChanged) follow()
  }

  // Subscribe first, so that the user can correct a setting with which `follow` fails.
  settings.subscribe('maxSocketsSet', follow).subscribe('httpProxySet', follow).subscribe('httpProxyEnabledSet', follow)
  follow()
  return () => {
    if (performance.now() - look.time > PROXY_LIFETIME) look = { time: performance.now(), end: lookAtSystem() }
    return look.end
  }
}
