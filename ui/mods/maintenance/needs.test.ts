import { describe, expect, test, vi } from 'vitest'
import { ref } from 'vue'
import type { MarketRequest } from '#shared/market/MarketRequest'
import { MarketType, type MarketName } from '#shared/market/MarketType'
import type { ProjectKind, Relation, ShopProject, ShopVersion, StockedVersion } from '#tests/world/markets/catalogue'
import { fetchFromMarkets } from '#tests/world/markets/fetchFromMarkets'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import { getModFit } from '../../market/GameFit.ts'
import { useCurseforgeInstaller, useModrinthInstaller } from '../../market/installing/installers.ts'
import { useMarketQuickInstall } from '../../market/installing/useMarketQuickInstall.ts'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { describeError } from '../../shell/notifications/describeError.ts'
import type { ExplainedFailure } from '../../shell/notifications/ExplainedFailure.ts'
import { findMissingDependencies } from './findMissingDependencies.ts'
import { findUpgrades } from './findUpgrades.ts'

const { remembered, cache } = vi.hoisted(() => {
  const entries = new Map<string, unknown>()
  const set = (key: string, data: unknown) => entries.set(key, { data, createdAt: Date.now() })
  const store = { get: (key: string) => entries.get(key), set, delete: (key: string) => entries.delete(key) }
  return { remembered: entries, cache: { cache: store, dedupingInterval: Infinity } as unknown as FetchCacheConfig }
})
vi.mock('../../shell/models/injection.ts', () => ({ injection: () => cache }))
vi.mock('../../content/useFailureNotice.ts', () => ({ useFailureNotice: () => (_: string, action: Promise<unknown>) => action }))
vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (key: string) => key }) }))

const runtime = { minecraft: '1.20.1', fabricLoader: '0.15' }

interface Case {
  /** Dependencies of each project, such as "a? b+ c!": "a" is optional, "b" required, and "c" incompatible. The user installs "mod". */
  needs: Record<string, string>
  /** Number of the version of "lib" that "mod" depends on, if it names one. */
  named?: string
  /** Why "lib" is not available at the first try. */
  trouble?: 'no answer' | 'no file'
  /** Fields of the versions of "mod" and "lib" that differ from the usual ones. */
  mod?: Partial<ShopVersion>
  lib?: Partial<ShopVersion>
  libKind?: ProjectKind
  /** Which markets know the installed "lib", or which other mod is installed: one that replaces "lib", or one that embeds it. */
  installed?: 'both' | 'the other' | 'stand-in' | 'carrier'
  /** Files that are installed together with "mod" in the end. */
  comes?: string | Record<MarketName, string>
  /** Error message that the user reads at the first try, or at every try when `comes` is missing. */
  reads?: string
}

const CASES: Record<string, Case> = {
  'required, and also by something optional': { needs: { mod: 'a? b+', a: 'lib+', b: 'lib+' }, comes: 'b-2 lib-2' },
  'optional, and required by something required': { needs: { mod: 'lib? b+', b: 'lib+', lib: 'a+' }, comes: 'a-2 b-2 lib-2' },
  'required only below something optional or unwanted': { needs: { mod: 'a? b!', a: 'c+', c: 'lib+', b: 'lib+' }, comes: '' },
  'in a circle': { needs: { mod: 'a+', a: 'lib+', lib: 'a+ mod+' }, comes: 'a-2 lib-2' },
  'named in a version for the game': { needs: { mod: 'lib+' }, named: '1', comes: { modrinth: 'lib-1', curseforge: 'lib-2' } },
  'named in a version for another game': { needs: { mod: 'lib+' }, named: '3', comes: 'lib-2' },
  'named in a version for another game, and without one for this': {
    needs: { mod: 'lib+' },
    named: '3',
    trouble: 'no file',
    reads: 'mod lib dependencies.noVersion',
    comes: 'lib-2',
  },
  'answered with 502': {
    needs: { mod: 'a+', a: 'lib+' },
    trouble: 'no answer',
    reads: 'a lib dependencies.noAnswer\nerrors.ServerTrouble',
    comes: 'a-2 lib-2',
  },
  'without a file for the game': { needs: { mod: 'lib+' }, trouble: 'no file', reads: 'mod lib dependencies.noVersion', comes: 'lib-2' },
  'optional, and answered with 502': { needs: { mod: 'lib? a+' }, trouble: 'no answer', comes: 'a-2' },
  'installed from the other market': { needs: { mod: 'lib+ a+' }, installed: 'both', comes: 'a-2' },
  'installed in a build that only the other market has': { needs: { mod: 'lib+ a+' }, installed: 'the other', comes: 'a-2' },
  'needed with another mod loader': { needs: { mod: 'lib+ a+' }, mod: { loaders: ['fabric', 'forge'] }, lib: { loaders: ['forge'] }, comes: 'a-2' },
  'there only for another mod loader': { needs: { mod: 'lib+ a+' }, lib: { loaders: ['forge'] }, comes: 'a-2' },
  'marked for a neighbour of the game that the mod names': {
    needs: { mod: 'lib+' },
    mod: { gameVersions: ['1.20', '1.20.1'] },
    lib: { gameVersions: ['1.20'] },
    comes: 'lib-2',
  },
  'marked for a neighbour of the game alone': { needs: { mod: 'lib+' }, lib: { gameVersions: ['1.20'] }, reads: 'mod lib dependencies.noVersion' },
  'marked for a version long before the game': {
    needs: { mod: 'lib+' },
    mod: { gameVersions: ['1.16', '1.20.1'] },
    lib: { gameVersions: ['1.16'] },
    reads: 'mod lib dependencies.noVersion',
  },
  'a resource pack': { needs: { mod: 'lib+ a+', lib: 'b+' }, libKind: 'resourcepack', comes: 'a-2' },
  'there under another name': { needs: { mod: 'lib+ a+' }, installed: 'stand-in', comes: 'a-2' },
  'carried along by another mod': { needs: { mod: 'lib+ a+' }, installed: 'carrier', comes: 'a-2 lib-2' },
  'installed, and without a file for the game': { needs: { mod: 'lib+ a+' }, installed: 'both', trouble: 'no file', comes: 'a-2' },
}

const RELATIONS: Record<string, Relation> = { '+': 'required', '?': 'optional', '!': 'incompatible' }

/**
 * Creates a project at the tests' markets. Its versions 1 and 2 are for the test's version of the game, and version 3 is for
 * another one.
 */
function createProject(slug: string, { needs, named, libKind, ...given }: Case): ShopProject {
  const dependencies = Object.fromEntries(needs[slug]?.split(' ').map((need) => [need.slice(0, -1), RELATIONS[need.at(-1)!]]) ?? [])
  const version = (number: string, rest?: Partial<ShopVersion>) => ({
    number,
    file: { name: `${slug}-${number}`, content: slug + number },
    ...(slug === 'mod' || slug === 'lib' ? given[slug] : {}),
    ...rest,
  })
  const other = version('3', { gameVersions: ['1.20.4'], loaders: ['forge'] })
  return {
    slug,
    title: slug,
    kind: slug === 'lib' ? libKind : 'mod',
    versions: [other, version('2', { dependencies, namedVersions: named ? { lib: named } : {} }), version('1')],
  }
}

function openGame(market: MarketName, given: Case) {
  const { catalogue, fetch } = fetchFromMarkets(['mod', 'lib', 'a', 'b', 'c'].map((slug) => createProject(slug, given)))
  const [mod, lib] = [catalogue.find('mod'), catalogue.find('lib')]
  const install = ({ project, file, sha1, modrinthId, curseforgeId }: StockedVersion, markets: MarketName[]) =>
    ({
      ...{ modId: project.slug, name: project.title, fileName: file.name, path: file.name, hash: sha1, enabled: true, authors: [], modLoaders: ['fabric'] },
      modrinth: markets.includes('modrinth') ? { projectId: project.modrinthId, versionId: modrinthId } : undefined,
      curseforge: markets.includes('curseforge') ? { projectId: project.curseforgeId, fileId: curseforgeId } : undefined,
    }) as unknown as ModFile
  const other = market === 'modrinth' ? 'curseforge' : 'modrinth'
  const substitute = {
    ...install(catalogue.find('c').versions[1], [market, other]),
    provideRuntime: { c: '1', lib: '1' },
    fabric: given.installed === 'carrier' ? [{ id: 'c' }, { id: 'lib' }] : { id: 'c' },
  } as unknown as ModFile
  const installed = {
    none: () => [],
    both: () => [install(lib.versions[1], [market, other])],
    'the other': () => [install(lib.versions[1], [other])],
    'stand-in': () => [substitute],
    carrier: () => [substitute],
  }[given.installed ?? 'none']()

  const { versions } = lib
  const asksForFiles = new RegExp(`/(${lib.modrinthId}/version|${lib.curseforgeId}/files)`)
  function setTrouble(trouble: Case['trouble']) {
    lib.versions = trouble === 'no file' ? versions.slice(0, 1) : versions
    const isRefused = (address: string) => trouble === 'no answer' && asksForFiles.test(address)
    vi.stubGlobal('fetch', async (address: string, init: RequestInit) => (isRefused(address) ? new Response('', { status: 502 }) : fetch(address, init)))
  }
  remembered.clear()
  return { market, catalogue, mod, installed, setTrouble, withMod: (index: number) => [install(mod.versions[index], [market]), ...installed] }
}

/** Whether a market has failed. Then the mod itself is not installed either. */
const isUnanswered = (failures: unknown[]) => failures.some((failure) => (failure as ExplainedFailure).key === 'dependencies.noAnswer')

/**
 * The ways to install a mod with its dependencies. Each returns the files that would be installed with version 2 of the mod, or
 * throws the error message that the user would read.
 */
const ROADS: Record<string, (game: ReturnType<typeof openGame>) => Promise<string[]>> = {
  async Install({ market, catalogue, mod, installed }) {
    const ids: unknown[] = []
    let lacking: unknown[] | undefined
    const target = {
      tellLacking: (_: string, told: unknown[]) => (lacking = told),
      ...{
        kind: 'mod' as const,
        instancePath: ref('/game'),
        runtime: ref(runtime),
        fit: ref(getModFit(runtime)),
        installed: ref(installed),
        uninstall: vi.fn(),
        installRuntime: vi.fn(),
        takeTurn: <Result>(_: string, install: () => Promise<Result>) => install(),
      },
      async installFromMarket(request: MarketRequest) {
        ids.push(
          ...(request.market === MarketType.Modrinth
            ? [request.version].flat().map(({ versionId }) => versionId)
            : [request.file].flat().map(({ fileId }) => fileId)),
        )
        return []
      },
    }
    const install = useMarketQuickInstall({ curseforge: useCurseforgeInstaller(target), modrinth: useModrinthInstaller(target) })
    await install({ title: 'mod', installed: [], files: [], [`${market}ProjectId`]: mod[`${market}Id`] } as never).catch((error) => {
      expect([ids, isUnanswered([error])]).toEqual([[], true])
      throw error
    })
    expect(ids.pop()).toBe(mod.versions[1][`${market}Id`])
    if (lacking) throw lacking
    return catalogue.versions.filter((version) => ids.includes(version[`${market}Id`])).map(({ file }) => `mods/${file.name}`)
  },
  async 'Check Dependencies'({ withMod }) {
    const { missing, failures } = await findMissingDependencies(withMod(1), runtime, { hasCurseforge: true, cache })
    if (failures.length) throw failures
    return missing.map(({ file }) => file.path)
  },
  async 'Upgrade Mods'({ market, withMod }) {
    const { plans, failures } = await findUpgrades(withMod(2), runtime, { policy: `${market}Only`, skipVersion: false, hasCurseforge: true, cache })
    expect([...plans.values()].map(({ file }) => file.path)).toEqual(isUnanswered(failures) ? [] : ['mods/mod-2'])
    if (failures.length) throw failures
    return [...plans.values()].flatMap(({ missing }) => missing.map(({ file }) => file.path))
  },
}

const t = (key: string, values?: Record<string, unknown>) => (values?.dependency ? `${values.name} ${values.dependency} ${key}` : key)
const tell = (error: unknown) => describeError(error, { t, te: () => false })

describe.each(Object.keys(ROADS).flatMap((road) => (['modrinth', 'curseforge'] as const).map((market) => [road, market] as const)))(
  '"%s" on %s',
  (road, market) => {
    test.each(Object.entries(CASES))('with a library that is %s', async (_, given) => {
      const game = openGame(market, given)
      const take = () =>
        ROADS[road](game).then(
          (paths) =>
            paths
              .map((path) => path.replace('mods/', ''))
              .sort()
              .join(' '),
          tell,
        )
      game.setTrouble(given.trouble)
      if (given.reads) {
        expect(await take()).toBe(given.reads)
        game.setTrouble(undefined)
      }
      if (given.comes === undefined) return
      expect(await take()).toBe(typeof given.comes === 'string' ? given.comes : given.comes[market])
    })
  },
)
