import type { LauncherApp } from '../core/LauncherApp.ts'
import { whenFirstPageShown } from '../core/whenFirstPageShown.ts'
import { GFW, kGFW, type NetworkRegion } from './GFW.ts'
import { SITE_INSIDE_REGION, SITES_OUTSIDE_REGION } from './services.ts'
import { Client } from './undici.ts'

const TIMEOUT = 5000

/** Detects once per start whether the network lies in mainland China. */
export async function pluginGFW(app: LauncherApp) {
  const network = new GFW(() => detectRegion(SITE_INSIDE_REGION, SITES_OUTSIDE_REGION))
  app.registry.register(kGFW, network)
  await whenFirstPageShown(app)
  const region = await network.signal
  app.getLogger('GFW').log(`Detected current ${region === 'cn' ? 'in' : 'NOT in'} Chinese Mainland.`)
}

/** Requests sites inside and outside of mainland China. The first to answer or fail decides. A failure counts as "global". */
export function detectRegion(inside: string, outside: string[]): Promise<NetworkRegion> {
  return Promise.race([canReach(inside).then((reached) => (reached ? 'cn' : 'global')), ...outside.map((site) => canReach(site).then(() => 'global' as const))])
}

async function canReach(origin: string): Promise<boolean> {
  const client = new Client(origin, { connect: { timeout: TIMEOUT }, headersTimeout: TIMEOUT })
  try {
    const { body } = await client.request({ method: 'HEAD', path: '/' })
    await body.dump()
    return true
  } catch {
    return false
  } finally {
    void client.close().catch(() => {})
  }
}
