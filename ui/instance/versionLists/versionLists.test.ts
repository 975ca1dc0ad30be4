// @vitest-environment happy-dom
import { afterEach, expect, test, vi } from 'vitest'
import {
  useFabricGameVersions,
  useForgeVersions,
  useLabyModManifest,
  useMinecraftVersions,
  useNeoForgedVersions,
  useQuiltLoaderVersions,
} from './versionLists.ts'

/**
 * Part of the mirror's address. A URL without it gets the official answer.
 */
const MIRROR = 'bmclapi2'
/**
 * A string is sent as it stands, anything else as JSON. Without any fields this is an empty answer
 * with status 200.
 */
type Answer = { status?: number; body?: unknown; delay?: number }

/** Simulates the official server and the mirror, each with its own answer. */
function serve(official: Answer, mirror: Answer) {
  const send = vi.fn(async (url: string) => {
    const { status = 200, body = '', delay = 0 } = url.includes(MIRROR) ? mirror : official
    // The delay decides which source answers first. The abort signal plays no part here.
    await new Promise((resolve) => setTimeout(resolve, delay))
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })
  })
  vi.stubGlobal('fetch', send)
  return send
}
afterEach(() => vi.unstubAllGlobals())

/**
 * Delay in ms that makes one source answer clearly after the other, which has none.
 */
const LATE = 30

test('takes the first answer, and fails only when both sources do', async () => {
  // The failure arrives first here. `Promise.any` passes over it and waits for the mirror's answer
  // 30 ms later.
  serve({ body: 'official', status: 500 }, { body: { latest: {}, versions: [] }, delay: LATE })
  expect(await useMinecraftVersions.fetcher()).toEqual({ latest: {}, versions: [] })
  serve({ status: 500 }, { status: 502 })
  // `Promise.any` collects the errors in the order of its arguments, so the official 500 comes
  // before the mirror's 502, whichever failed first.
  await expect(useMinecraftVersions.fetcher()).rejects.toMatchObject({ errors: [{ statusCode: 500 }, { statusCode: 502 }] })
})

test('takes no record for a list that something else on the line has answered with', async () => {
  // Valid JSON with status 200, so that just the check for an array in `fetchList` can refuse it.
  const signIn = { body: { error: 'login required' } }
  serve(signIn, { body: [{ version: '0.26.0' }], delay: LATE })
  expect(await useQuiltLoaderVersions.fetcher()).toEqual([{ version: '0.26.0' }])
  serve(signIn, signIn)
  // The first and last list are looked for in the field `versions`, while Quilt's answer must
  // itself be an array.
  for (const list of [useMinecraftVersions, useQuiltLoaderVersions, useNeoForgedVersions('1.21')]) {
    await expect(list.fetcher()).rejects.toMatchObject({ errors: [{ statusCode: 200 }, { statusCode: 200 }] })
  }
  // LabyMod has a single source, so its error arrives directly and not within a list of `errors`.
  await expect(useLabyModManifest.fetcher()).rejects.toMatchObject({ statusCode: 200 })
})

test('waits for the official list of the versions that a loader supports', async () => {
  // The mirror lags behind and lacks 1.21. It answers first below, so taking the first answer
  // would lose that version.
  const [official, mirror] = [[{ version: '1.21' }, { version: '1.20' }], [{ version: '1.20' }]]
  serve({ body: official, delay: LATE }, { body: mirror })
  expect(await useFabricGameVersions.fetcher()).toEqual(['1.21', '1.20'])
  serve({ status: 500 }, { body: mirror, delay: LATE })
  expect(await useFabricGameVersions.fetcher()).toEqual(['1.20'])
  // The mirror fails 30 ms before the official server. `preferOfficial` must handle that early
  // rejection, and then throws the official error, which the host in the message shows.
  serve({ status: 500, delay: LATE }, { status: 500 })
  await expect(useFabricGameVersions.fetcher()).rejects.toThrow('meta.fabricmc.net')
})

test('finds the NeoForge versions of exactly one version of the game', async () => {
  // 21.10.1 is here because it begins with "21.1" but not with "21.1.", the prefix for 1.21.1.
  const versions = ['20.4.80-beta', '21.0.5', '21.1.9', '21.1.10', '21.10.1', '26.1.0.0-alpha.3+snapshot-2', '26.1.0.3-beta', '26.1.1.4']
  // With the mirror failing, the results below come from the filter on the official list.
  serve({ body: { versions } }, { status: 404 })
  const find = (minecraft: string) => useNeoForgedVersions(minecraft).fetcher()
  expect(await find('1.20.4')).toEqual(['20.4.80-beta'])
  // 1.21 is filled up to 1.21.0 and loses its leading 1, which gives the prefix "21.0.".
  expect(await find('1.21')).toEqual(['21.0.5'])
  expect(await find('1.21.1')).toEqual(['21.1.9', '21.1.10'])
  // The alpha build shares the prefix "26.1.0.", but its text after "+" rules it out for the
  // release.
  expect(await find('26.1')).toEqual(['26.1.0.3-beta'])
  // The game's name is split at its first hyphen into "26.1" and "snapshot-2". The second part
  // must equal the text after "+".
  expect(await find('26.1-snapshot-2')).toEqual(['26.1.0.0-alpha.3+snapshot-2'])
  // The prefix becomes "26w14a.0.0.", which fits nothing. An empty result is still a success, as
  // the list itself was there.
  expect(await find('26w14a')).toEqual([])
})

/**
 * The first row has an advertisement as its visible link, text after the mark and digests in both
 * letter cases. The second row has no mark, date or tooltip, which tests the fallbacks.
 */
const FORGE_PAGE = `
  <ul><li class="elem-active"> 1.20.1 </li></ul>
  <table class="download-list"><tbody>
    <tr>
      <td class="download-version"> 47.2.0 <i class="fa promo-recommended"></i> or so</td>
      <td class="download-time"> 2023-09-27 </td>
      <td><ul class="download-links">
        <li><a href="https://ads.example/1">Installer</a><div class="info-tooltip">
          <strong>MD5:</strong> 00112233445566778899aabbccddeeff<br>
          <strong>SHA1:</strong> 00112233445566778899AABBCCDDEEFF00112233
          <a href="https://maven.example/forge-1.20.1-47.2.0-installer.jar">direct</a></div></li>
        <li><a class="info-link" href="https://maven.example/forge-1.20.1-47.2.0-changelog.txt">Changelog</a></li>
      </ul></td>
    </tr>
    <tr>
      <td class="download-version">47.1.0</td>
      <td><ul class="download-links"><li><a href="https://maven.example/forge-1.20.1-47.1.0-universal.zip"></a></li></ul></td>
    </tr>
  </tbody></table>`

test('reads the versions of Forge from its download page', async () => {
  serve({ body: FORGE_PAGE }, { status: 500 })
  expect(await useForgeVersions('1.20.1').fetcher()).toMatchObject([
    {
      mcversion: '1.20.1',
      version: '47.2.0',
      type: 'recommended',
      date: '2023-09-27',
      installer: {
        path: 'https://maven.example/forge-1.20.1-47.2.0-installer.jar',
        md5: '00112233445566778899aabbccddeeff',
        sha1: '00112233445566778899AABBCCDDEEFF00112233',
      },
      changelog: { sha1: '' },
    },
    { version: '47.1.0', type: 'common', date: '', universal: { name: 'universal' } },
  ])
})

test('believes that there is no Forge only when its site says so', async () => {
  const mirrored = [{ mcversion: '1.20.1', version: '47.2.0', modified: '2023-09-27' }]
  // Three ways to get no usable page: a failed status, a page without rows, which counts as an
  // error, and links whose names the parser cannot read, which make it throw. In each case the
  // mirror's later answer must win.
  for (const broken of [{ status: 503 }, { body: '<!DOCTYPE html>The sign-in page of a network' }, { body: FORGE_PAGE.replaceAll('forge-1', 'renamed-1') }]) {
    serve(broken, { body: mirrored, delay: LATE })
    expect(await useForgeVersions('1.20.1').fetcher()).toMatchObject([{ version: '47.2.0', date: '2023-09-27' }])
  }
  // A 404 counts as a successful empty list, so it wins over the mirror's entries that come 30 ms
  // later.
  serve({ status: 404 }, { body: mirrored, delay: LATE })
  expect(await useForgeVersions('24w01a').fetcher()).toEqual([])
  // Without a version of the game the fetcher returns before it asks any source.
  const send = serve({}, {})
  expect(await useForgeVersions('').fetcher()).toEqual([])
  expect(send).not.toHaveBeenCalled()
})
