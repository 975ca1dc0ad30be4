/*
 * Checks which source answers a page's request for the list of OptiFine versions, and how the
 * site's HTML becomes entries. Each case replaces `app.fetch`, registers the plugin and sends one
 * request through the protocol handler.
 */
import { expect, test, vi } from 'vitest'
import { BMCL_MIRROR_URL } from '#shared/network/services'
import { createTestApp } from '#tests/support/createTestApp'
import { LauncherProtocolHandler } from '../../../core/protocol/LauncherProtocolHandler.ts'
import { kSettings } from '../../../core/registry/keys.ts'
import { GFW, kGFW } from '../../../network/GFW.ts'
import { pluginOptifineList } from './pluginOptifineList.ts'

/**
 * Holds the page's awkward spots: a heading outside the block, a header row without a file cell, a
 * newest table above its heading, and a table in `all1` before any heading. The parser must skip
 * the first, second and last.
 */
const PAGE = `
  <h2>Ad</h2>
  <div class="main downloads">
    <table><tr><th>Version</th></tr><tr><td class="colFile">OptiFine HD U I6</td><td class="colForge">Forge 47.1.3</td></tr></table>
    <h2>Minecraft 1.20.1</h2>
    <div><table><tr><td class="colFile">OptiFine HD U I5 pre6</td><td class="colMirror"><a href="/mirror">(Mirror)</a></td></tr></table></div>
    <div id="all1">
      <table><tr><td class="colFile">OptiFine HD U lost</td></tr></table>
      <h2>Minecraft 1.8.0</h2><table><tr><td class="colFile">OptiFine HD U I7</td></tr></table>
    </div>
  </div>`
/**
 * The first word after "OptiFine" and the second form the type, and the rest is joined to the
 * patch: "HD U I5 pre6" gives `HD_U` and `I5_pre6`.
 */
const BUILDS = [
  { mcversion: '1.20.1', type: 'HD_U', patch: 'I6', forge: '47.1.3', downloadUrl: '' },
  { mcversion: '1.20.1', type: 'HD_U', patch: 'I5_pre6', forge: '', downloadUrl: '/mirror' },
  { mcversion: '1.8.0', type: 'HD_U', patch: 'I7', forge: '', downloadUrl: '' },
]

test.each([
  ['the mirror, when the official sources are preferred', 'mojang', 200, PAGE, 200, ['mirrored']],
  ['the site, when mirrors are preferred', 'bmcl', 200, PAGE, 200, BUILDS],
  ['the site, when the mirror fails', 'mojang', 503, PAGE, 200, BUILDS],
  ['the failure of the mirror, when the site has changed', 'mojang', 503, '<p>New look</p>', 503, ['mirrored']],
])('pages get the versions of OptiFine from %s', async (_what, apiSetsPreference, mirrorStatus, page, status, list) => {
  const { app } = createTestApp()
  const protocol = new LauncherProtocolHandler()
  Object.assign(app, { protocol, logger: { warn: vi.fn() } })
  // Any URL outside the mirror gets the page, so the body of the answer reveals its source.
  app.fetch = (async (url: string) =>
    url.startsWith(BMCL_MIRROR_URL) ? new Response('["mirrored"]', { status: mirrorStatus }) : new Response(page)) as typeof fetch
  app.registry.register(kSettings, { apiSetsPreference, apiSets: [] } as never).register(kGFW, new GFW(async () => 'global'))
  pluginOptifineList(app)
  const answer = await protocol.handle({ url: `${BMCL_MIRROR_URL}/optifine/versionList` })
  expect([answer.status, JSON.parse(String(answer.body))]).toEqual([status, list])
  // The plugin leaves other paths unanswered, which the protocol handler turns into 404.
  expect((await protocol.handle({ url: `${BMCL_MIRROR_URL}/optifine/other` })).status).toBe(404)
})
