/*
 * Installs one mod through the quick install of both markets and checks which files of its
 * libraries come along. The requests go to a stubbed `fetch` that serves a small catalogue, so the
 * real code for searching and choosing versions runs. The version names contain the game and the
 * loader, and `install` returns the names it was asked for, so a wrong choice can be read from the
 * result. Failures and lacking dependencies are gathered in `notices`, which all tests share.
 */
import { expect, test, vi } from 'vitest'
import { computed, ref } from 'vue'
import { createTemplate } from '#shared/instances/Instance'
import type { MarketRequest } from '#shared/market/MarketRequest'
import { MarketType, type MarketName } from '#shared/market/MarketType'
import type { ShopVersion } from '#tests/world/markets/catalogue'
import { fetchFromMarkets } from '#tests/world/markets/fetchFromMarkets'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { getModFit } from '../GameFit.ts'
import { useCurseforgeInstaller, useModrinthInstaller } from './installers.ts'
import { useMarketQuickInstall } from './useMarketQuickInstall.ts'

/**
 * Each lookup in this cache misses, so one installation cannot use answers that another has
 * fetched.
 */
const config = vi.hoisted(() => ({ cache: { get: () => undefined, set: () => {}, delete: () => {} }, dedupingInterval: 0 }) as unknown as FetchCacheConfig)
const notices = vi.hoisted(() => [] as unknown[])
vi.mock('../../shell/models/injection.ts', () => ({ injection: () => config }))
vi.mock('../../content/useFailureNotice.ts', () => ({
  // A failed installation does not reject here; it ends up in `notices`, and the list of files
  // comes out too short.
  useFailureNotice: () => (_: string, action: Promise<unknown>) => action.catch((error) => notices.push(error)),
}))
vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))

const GAMES = ['1.21.1', '1.20.4', '1.20.1']
const LOADERS = ['neoforge', 'quilt', 'forge', 'fabric']
const version = (name: string, gameVersions: string[], loaders: string[], rest: Partial<ShopVersion> = {}): ShopVersion => ({
  ...{ number: name, gameVersions, loaders, file: { name, content: name } },
  ...rest,
})
/**
 * Makes one version for each pair of game and loader: three games and four loaders give twelve,
 * such as 'api-1.20.1-forge'. No version fits two pairs.
 */
const forEachGame = (slug: string, loaders: string[], rest: Partial<ShopVersion> = {}) =>
  GAMES.flatMap((game) => loaders.map((loader) => version(`${slug}-${game}-${loader}`, [game], [loader], rest)))
/**
 * "Lamp" has a single file for all games and loaders, so that file does not tell which libraries
 * fit; this must come from the instance. Its optional dependency "Gone" is withheld and must not
 * disturb the installation.
 */
const { catalogue, fetch } = fetchFromMarkets([
  { slug: 'lamp', title: 'Lamp', versions: [version('lamp', GAMES, LOADERS, { dependencies: { api: 'required', gone: 'optional' } })] },
  { slug: 'api', title: 'Api', versions: forEachGame('api', LOADERS, { dependencies: { base: 'required' } }) },
  { slug: 'base', title: 'Base', versions: [...forEachGame('base', ['forge', 'fabric']), version('base-old', ['1.20.4'], ['neoforge'])] },
  { slug: 'gone', title: 'Gone', isWithheld: true, versions: [] },
])
vi.stubGlobal('fetch', fetch)

/**
 * Installs the mod "Lamp" with the row's install button. Returns the installed files, including its dependencies.
 * @param loader the game's mod loader, or the one that the user chooses when the game has none
 */
async function install(market: MarketName, minecraft: string, loader: string, hasLoader: boolean) {
  // The instance's `runtime` names three of the loaders differently from the markets; "forge" is
  // the same in both.
  const name = { fabric: 'fabricLoader', quilt: 'quiltLoader', neoforge: 'neoForged' }[loader] ?? loader
  // Without the loader's field, the installer has to call `installRuntime` below, which answers
  // with the same loader.
  const runtime = { ...createTemplate().runtime, minecraft, ...(hasLoader && { [name]: '1' }) }
  const files: string[] = []
  const target = {
    kind: 'mod' as const,
    instancePath: ref('/game'),
    runtime: ref(runtime),
    fit: computed(() => getModFit(runtime)),
    installed: ref([]),
    async installFromMarket(request: MarketRequest) {
      // A request holds either one version or a list, so both are flattened to a list of IDs.
      const ids: unknown[] =
        request.market === MarketType.Modrinth ? [request.version].flat().map(({ versionId }) => versionId) : [request.file].flat().map(({ fileId }) => fileId)
      // Translates the market's IDs back to version names, in the order of the request.
      files.push(...ids.map((id) => catalogue.versions.find(({ modrinthId, curseforgeId }) => modrinthId === id || curseforgeId === id)!.number))
      return ['/game/mods/lamp']
    },
    uninstall: vi.fn(),
    // Puts lacking dependencies into the same list as failures, so that one expectation covers
    // both.
    tellLacking: (_: string, lacking: unknown[]) => notices.push(...lacking),
    installRuntime: async () => [loader],
    takeTurn: <Result>(_: string, install: () => Promise<Result>) => install(),
  }
  const { modrinthId, curseforgeId } = catalogue.find('lamp')
  // Gives only the ID from the market under test, although both installers are passed.
  const ids = market === 'modrinth' ? { modrinthProjectId: modrinthId } : { curseforgeProjectId: curseforgeId }
  await useMarketQuickInstall({ curseforge: useCurseforgeInstaller(target), modrinth: useModrinthInstaller(target) })({
    title: 'Lamp',
    installed: [],
    files: [],
    ...ids,
  } as never)
  return files
}

// "Base" has no files for Quilt, which also runs Fabric's mods, and for NeoForge, whose first version ran Forge's, only one for 1.20.4.
test.each([
  ['fabric', '1.21.1', 'fabric'],
  ['fabric', '1.20.4', 'fabric'],
  ['fabric', '1.20.1', 'fabric'],
  ['quilt', '1.21.1', 'fabric'],
  ['quilt', '1.20.4', 'fabric'],
  ['quilt', '1.20.1', 'fabric'],
  ['forge', '1.21.1', 'forge'],
  ['forge', '1.20.4', 'forge'],
  ['forge', '1.20.1', 'forge'],
  ['neoforge', '1.20.1', 'forge'],
])('a mod for all games comes with the libraries for %s and %s alone, also when the loader is only chosen then', async (loader, game, baseLoader) => {
  // Libraries come before the mod itself. With Quilt and 1.20.1, this is 'api-1.20.1-quilt',
  // 'base-1.20.1-fabric' and 'lamp': "Api" has a file for Quilt, and only "Base" falls back to
  // Fabric.
  const expected = [`api-${game}-${loader}`, `base-${game}-${baseLoader}`, 'lamp']
  for (const market of ['modrinth', 'curseforge'] as const) {
    // The result must be the same whether the loader is in the instance already or is chosen
    // during the installation.
    for (const hasLoader of [true, false]) expect(await install(market, game, loader, hasLoader), market).toEqual(expected)
  }
})

// For NeoForge, "Base" has a file for 1.20.4 alone. Its Forge file for 1.21.1 must not be used
// instead, unlike the one for 1.20.1 above.
test('a mod whose library is not there for the game comes without it, and the player reads what it needs', async () => {
  expect(await install('modrinth', '1.21.1', 'neoforge', true)).toEqual(['api-1.21.1-neoforge', 'lamp'])
  // The list is not emptied between tests, so exactly one entry also means that the installations
  // above reported nothing, not even the optional "Gone".
  expect(notices).toEqual([expect.objectContaining({ key: 'dependencies.noVersion', values: { name: 'Api', dependency: 'Base', minecraft: '1.21.1' } })])
})
