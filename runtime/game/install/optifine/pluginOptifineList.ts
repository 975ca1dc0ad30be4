import { setTimeout as sleep } from 'node:timers/promises'
import { BMCL_MIRROR_URL } from '#shared/network/services'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { kSettings } from '../../../core/registry/keys.ts'
import { shouldOverrideApiSet } from '../../../network/download/mirrors.ts'
import { kGFW } from '../../../network/GFW.ts'
import { readOptifineDownloads } from './optifineSite.ts'

const LIST = `${BMCL_MIRROR_URL}/optifine/versionList`
/** Timeout for the list from OptiFine's site, in ms. */
const TIMEOUT = 5000

/** Pages get OptiFine's versions from the mirror or, with `isSiteFirst` or if the mirror fails, from OptiFine's own site. */
export function pluginOptifineList(app: LauncherApp) {
  const readSite = () =>
    Promise.race([readOptifineDownloads(app.fetch), sleep(TIMEOUT, undefined, { ref: false })]).catch((error) =>
      app.logger.warn('Fail to read the versions of OptiFine', error),
    )

  app.protocol.registerHandler('https', async ({ request, response }) => {
    if (request.url.href !== LIST) return
    const [settings, network] = await Promise.all([app.registry.get(kSettings), app.registry.get(kGFW)])
    await network.signal
    const answer = (status: number, body: string) => Object.assign(response, { status, headers: { 'content-type': 'application/json' }, body })

    const isSiteFirst = shouldOverrideApiSet(settings, network.inside)
    const mirrored = isSiteFirst ? undefined : await app.fetch(LIST).catch(() => undefined)
    if (mirrored?.ok) return answer(200, await mirrored.text())
    const entries = await readSite()
    if (entries) answer(200, JSON.stringify(entries))
    else if (mirrored) answer(mirrored.status, await mirrored.text())
    // Otherwise, this handler does not answer: the request goes to the mirror, and the page gets the mirror's answer or error.
  })
}
