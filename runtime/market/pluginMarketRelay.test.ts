/*
 * Sends requests of the real market clients through the relay and its gates to a simulated world
 * of markets, and checks both the answers and the requests that arrive there. The tests share the
 * world and its catalogue, while `start` builds a new app with gates that know of no limit yet. As
 * the tests count `world.requests`, that list and the Modrinth limit are reset before each one.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { createTestApp } from '#tests/support/createTestApp'
import { serveMarkets } from '#tests/world/markets/serveMarkets'
import { World } from '#tests/world/World'
import { kModrinthAccount } from '../accounts/modrinth/ModrinthAccount.ts'
import { LauncherProtocolHandler } from '../core/protocol/LauncherProtocolHandler.ts'
import { createFetch } from '../network/createFetch.ts'
import { pluginCommonProtocol } from '../network/pluginCommonProtocol.ts'
import { pluginMarketProvider } from './pluginMarketProvider.ts'
import { pluginMarketRelay } from './pluginMarketRelay.ts'

const settings = vi.hoisted(() => ({ key: '$2a$10$shop/key' }))
vi.mock('../network/services.ts', async (load) => ({
  ...(await load<object>()),
  // A getter, as the relay reads the key at each request and the last test clears it.
  get CURSEFORGE_API_KEY() {
    return settings.key
  },
}))

const world = await World.start()
const { dispatcher } = world
afterAll(async () => {
  await world.close()
})

const file = (name: string) => ({ name, content: name })
/**
 * With the lamp this makes 121 projects, more than the 100 ids that the relay puts in one URL.
 */
const { catalogue, modrinth: shop } = serveMarkets(world, [
  {
    slug: 'lamp',
    title: 'Lamp',
    versions: [
      { number: '2', file: file('lamp-2.jar') },
      { number: '1', file: file('lamp-1.jar') },
    ],
  },
  ...Array.from({ length: 120 }, (_, index) => ({ slug: `m${index}`, title: `M${index}`, versions: [] })),
])
const lamp = catalogue.find('lamp')

beforeEach(() => {
  world.calm().requests.length = 0
  Object.assign(shop.limit, { perMinute: 300, used: 0, startedAt: Date.now() })
})

async function start(token?: string) {
  const { app } = createTestApp()
  // This has to come before the plugins, which register their handlers at `app.protocol` or hand
  // it to the clients.
  Object.assign(app, { fetch: createFetch(dispatcher, 'launcher'), protocol: new LauncherProtocolHandler() })
  app.registry.register(kModrinthAccount, { getModrinthAccessToken: async () => token } as never)
  for (const plugin of [pluginMarketRelay, pluginMarketProvider, pluginCommonProtocol]) plugin(app)
  return { app, modrinth: await app.registry.get(ModrinthV2Client), curseforge: await app.registry.get(CurseforgeV1Client) }
}

test('both markets take what the clients ask', async () => {
  const { modrinth, curseforge } = await start()
  expect((await modrinth.searchProjects({ query: 'lamp', facets: '[["categories:fabric"],["versions:1.20.1"]]' })).total_hits).toBe(1)
  // The relay asks for this list without changelogs, so `changelog` is null here, while the
  // request for a single version returns it.
  const [newest] = await modrinth.getProjectVersions('lamp', { loaders: ['fabric'] })
  expect(newest).toMatchObject({ version_number: '2', changelog: null })
  expect(await modrinth.getProjectVersion(newest!.id)).toMatchObject({ changelog: 'News of 2' })
  const { sha1, fingerprint, curseforgeId } = lamp.versions[1]!
  expect(await modrinth.getLatestVersionsFromHashes([sha1])).toMatchObject({ [sha1]: { version_number: '2' } })

  expect((await curseforge.searchMods({ searchFilter: 'lamp' })).data).toMatchObject([{ name: 'Lamp' }])
  expect((await curseforge.getModFiles({ modId: lamp.curseforgeId })).data).toHaveLength(2)
  const { exactMatches } = await curseforge.getFingerprintsMatchesByGameId(432, [fingerprint])
  expect(exactMatches).toMatchObject([{ file: { id: curseforgeId } }])
  await expect(curseforge.getMod(1)).rejects.toMatchObject({ name: 'CurseforgeApiError', status: 404 })
})

test('a long list of ids is asked for in parts', async () => {
  const { modrinth } = await start()
  const ids = catalogue.projects.map(({ modrinthId }) => modrinthId)
  expect((await modrinth.getProjects(ids)).map(({ id }) => id)).toEqual(ids)
  // The 121 ids are split into 100 and 21. The lists are joined in the order of the parts,
  // whichever answer comes first.
  expect(world.requests).toHaveLength(2)
})

test("the user's token goes to Modrinth alone, and not with the digests of their files; nothing else of a page does", async () => {
  const { app, modrinth, curseforge } = await start('mro_token')
  shop.account.tokens.add('mro_token')
  expect(await modrinth.getAuthenticatedUser()).toMatchObject({ username: 'steve' })
  await modrinth.followProject('lamp')
  expect([...shop.account.follows]).toEqual([lamp.modrinthId])
  await modrinth.getProjectVersionsByHash(['1'])
  await curseforge.getMod(lamp.curseforgeId)
  // Header names are compared in lower case, so `Accept` passes, while the cookie and the page's
  // own `x-api-key` are dropped.
  await app.protocol.handle({ url: 'http://launcher/v1/modrinth/search', headers: { Cookie: 'a=b', 'x-api-key': '', Accept: 'text/plain' } })

  const sent = world.requests.map(({ headers }) => headers)
  // In order: user, follow, lookup by digest, CurseForge, search. The third goes to Modrinth too,
  // but its digests would tell which mods the user has.
  expect(sent.map(({ authorization }) => authorization)).toEqual(['mro_token', 'mro_token', undefined, undefined, 'mro_token'])
  expect(sent[4]).toMatchObject({ accept: 'text/plain', 'user-agent': 'launcher' })
  expect(Object.keys(sent[4]!)).not.toContain('cookie')
})

test("the launcher's key goes along with what the relay asks, and with nothing else", async () => {
  const { app, curseforge } = await start()
  await curseforge.getMod(lamp.curseforgeId)
  // A direct address matches no route of the relay, so it is sent on without the key.
  await app.protocol.handle({ url: `https://api.curseforge.com/v1/mods/${lamp.curseforgeId}` })
  expect(world.requests.map(({ headers }) => headers['x-api-key'])).toEqual([settings.key, undefined])
})

test('a market that has had enough is left alone for a while, and whoever asks is told so', async () => {
  const { modrinth } = await start()
  // The gate waits out a pause of up to 10 seconds, and sends a refused request once more after
  // it.
  Object.assign(shop.limit, { perMinute: 2, startedAt: Date.now() - 59_500 })
  // The limit ends within a second, so all requests wait for that, and succeed.
  const versions = await Promise.all([1, 2, 3, 4].map(() => modrinth.getProjectVersionsByHash([lamp.versions[0]!.sha1])))
  expect(versions.map((answer) => Object.keys(answer).length)).toEqual([1, 1, 1, 1])

  Object.assign(shop.limit, { perMinute: 1, used: 1, startedAt: Date.now() })
  world.requests.length = 0
  // The new gate does not know that the limit is used up, so the first attempt is sent and
  // refused. The pause that it learns from this exceeds 10 seconds, so the gate answers the second
  // attempt itself.
  const { modrinth: later } = await start()
  for (const _attempt of [1, 2]) {
    await expect(later.getProject('lamp')).rejects.toThrow(/Status=429. Too many requests. Try again in \d+ seconds./)
  }
  expect(world.requests).toHaveLength(1)
})

test('requests that are given up make room for the next one', async () => {
  const { app, modrinth } = await start()
  const ask = vi.spyOn(app, 'fetch').mockImplementation((_url, options) => {
    return new Promise((_resolve, reject) => options!.signal?.addEventListener('abort', reject))
  })
  // Eight is the number of requests that a gate keeps open, so these take up every place.
  const letters = Array.from({ length: 8 }, () => new AbortController())
  const searches = Promise.allSettled(letters.map(({ signal }) => modrinth.searchProjects({ query: 'la' }, signal)))
  await expect.poll(() => ask).toHaveBeenCalledTimes(8)
  // The last search needs the real `fetch` again. The eight pending promises keep their abort
  // listeners.
  ask.mockRestore()
  for (const letter of letters) letter.abort()
  await searches
  expect((await modrinth.searchProjects({ query: 'lamp' })).total_hits).toBe(1)
})

test('without its key, CurseForge is not contacted', async () => {
  const { curseforge } = await start()
  // The key stays cleared afterwards, so tests that need it have to stand above this one.
  settings.key = ''
  const refusal = curseforge.getFingerprintsMatchesByGameId(432, [1])
  await expect(refusal).rejects.toMatchObject({ status: 403, body: expect.stringContaining('CurseForge needs an API key') })
  expect(world.requests).toEqual([])
})
