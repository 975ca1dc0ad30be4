import { beforeEach, expect, test, vi } from 'vitest'
import { shallowRef } from 'vue'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { InstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { curseforgeClient, modrinthClient } from '../../market/clients.ts'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { findMissingDependencies } from './findMissingDependencies.ts'
import { findUnusedLibraries } from './findUnusedLibraries.ts'
import { findUpgrades, type UpgradePolicy } from './findUpgrades.ts'
import { searchIdentified } from './searchIdentified.ts'

const cache = { cache: { get: () => undefined, set: () => {}, delete: () => {} }, dedupingInterval: 0 } as unknown as FetchCacheConfig
const runtime = { minecraft: '1.20.1', fabricLoader: '0.15' }

/** @param markets the markets that know the mod: "m" for Modrinth, "c" for CurseForge */
const createMod = (name: string, markets = '', rest: Partial<ModFile> = {}) =>
  ({
    ...{ modId: name, name, fileName: `${name}.jar`, hash: name, enabled: true, authors: [], dependencies: {}, provideRuntime: {} },
    modrinth: markets.includes('m') ? { projectId: name, versionId: 'old' } : undefined,
    curseforge: markets.includes('c') ? { projectId: name.charCodeAt(0), fileId: 1 } : undefined,
    ...rest,
  }) as ModFile

const version = (project: string, id = 'new', rest = {}) => ({
  ...{ id, project_id: project, game_versions: ['1.20.1'], loaders: ['fabric'], dependencies: [] },
  files: [{ filename: `${project}-${id}.jar`, hashes: {}, url: '', size: 0, primary: true }],
  ...rest,
})
const file = (modId: number, id = 2, rest = {}) => ({
  id,
  modId,
  fileName: `${String.fromCharCode(modId)}-${id}.jar`,
  hashes: [],
  gameVersions: ['1.20.1'],
  dependencies: [],
  downloadUrl: 'u',
  ...rest,
})

beforeEach(() => {
  vi.spyOn(modrinthClient, 'getLatestVersionsFromHashes').mockImplementation(
    async (hashes) => Object.fromEntries(hashes.map((hash) => [hash, version(hash, hash === 'same' ? 'old' : 'new')])) as never,
  )
  vi.spyOn(modrinthClient, 'getProjectVersionsByHash').mockImplementation(
    async (hashes) =>
      Object.fromEntries(hashes.map((hash) => [hash, version(hash, 'old', { game_versions: hash === 'foreign' ? ['1.19.4'] : ['1.20.1'] })])) as never,
  )
  vi.spyOn(curseforgeClient, 'getModFiles').mockImplementation(async ({ modId }) => ({ data: [file(modId)] }) as never)
})

test.each<[UpgradePolicy, boolean, boolean, string[]]>([
  ['modrinth', false, true, ['mods/both-new.jar', 'mods/foreign-new.jar', 'mods/off-new.jar.disabled', 'mods/x-2.jar']],
  ['curseforge', false, true, ['mods/b-2.jar', 'mods/x-2.jar', 'mods/foreign-new.jar', 'mods/off-new.jar.disabled']],
  ['modrinthOnly', true, true, ['mods/both-new.jar', 'mods/off-new.jar.disabled']],
  ['curseforgeOnly', false, false, []],
])('upgrades by the policy "%s" (other versions skipped: %s, CurseForge: %s)', async (policy, skipVersion, hasCurseforge, expected) => {
  const mods = [
    createMod('both', 'mc'),
    createMod('same', 'm'),
    createMod('foreign', 'm'),
    createMod('off', 'm', { enabled: false }),
    createMod('x', 'c'),
    createMod('plain'),
  ]
  const { plans } = await findUpgrades(mods, runtime, { policy, skipVersion, hasCurseforge, cache })
  expect([...plans.values()].map((plan) => plan.file.path)).toEqual(expected)
  // The upgrades have the ids of the mods' rows.
  expect([...plans.keys()].every((id) => ['both', 'foreign', 'off', String('x'.charCodeAt(0))].includes(id))).toBe(true)
})

test('of two copies the one in use is renewed, and without a mod loader in the game by a file for the same one', async () => {
  const copies = [createMod('both', 'mc', { hash: 'used', modLoaders: ['forge'] }), createMod('both', 'mc', { hash: 'kept', enabled: false })]
  vi.spyOn(modrinthClient, 'getLatestVersionsFromHashes').mockImplementation(
    async (hashes) => Object.fromEntries(hashes.map((hash) => [hash, version('both')])) as never,
  )
  for (const policy of ['modrinthOnly', 'curseforgeOnly'] as const) {
    const { plans } = await findUpgrades(copies, { minecraft: '1.20.1' }, { policy, skipVersion: false, hasCurseforge: true, cache })
    expect([...plans.values()].map(({ mod }) => mod.hash)).toEqual(['used'])
  }
  expect(modrinthClient.getLatestVersionsFromHashes).toHaveBeenCalledWith(['used'], { algorithm: 'sha1', gameVersions: ['1.20.1'], loaders: ['forge'] })
  expect(curseforgeClient.getModFiles).toHaveBeenCalledWith(expect.objectContaining({ gameVersion: '1.20.1', modLoaderType: 1 }), expect.anything())
})

test('finds what is missing on both markets, once', async () => {
  const needs = (...ids: (string | [string, string])[]) =>
    ids.map((id) => ({ dependency_type: 'required', project_id: [id].flat()[0], version_id: [id].flat()[1] ?? null }))
  const [a, b] = [needs('b', 'api', 'exact', 'gone'), needs(['exact', 'v1'])].map((dependencies) => version('any', 'old', { dependencies }))
  vi.spyOn(modrinthClient, 'getProjectVersionsByHash').mockResolvedValue({ a, b } as never)
  vi.spyOn(modrinthClient, 'getProjects').mockImplementation(async (ids) => ids.map((id) => ({ id, slug: id })) as never)
  vi.spyOn(modrinthClient, 'getProjectVersions').mockImplementation(async (id) => (id === 'gone' ? [] : [version(id), version(id, 'v1')]) as never)
  const relations = [
    { modId: 120, relationType: 3 },
    { modId: 121, relationType: 2 },
    { modId: 122, relationType: 3 },
  ]
  vi.spyOn(curseforgeClient, 'getFiles').mockResolvedValue([file(99, 1, { dependencies: relations })] as never)
  vi.spyOn(curseforgeClient, 'getMods').mockResolvedValue([
    { id: 120, slug: 'x' },
    { id: 122, slug: 'api' },
  ] as never)
  const mods = [createMod('a', 'm'), createMod('b', 'm'), createMod('c', 'c')]
  async function find() {
    const { missing, failures } = await findMissingDependencies(mods, runtime, { hasCurseforge: true, cache })
    return [missing.map((each) => [each.file.path, each.requiredBy.name]), failures.map((failure) => (failure as Error).message)]
  }
  const onModrinth = [
    ['mods/exact-v1.jar', 'b'],
    ['mods/api-new.jar', 'a'],
  ]
  expect(await find()).toEqual([[...onModrinth, ['mods/x-2.jar', 'c']], ['dependencies.noVersion']])
  vi.spyOn(curseforgeClient, 'getFiles').mockRejectedValue(new Error('down'))
  expect(await find()).toEqual([onModrinth, ['dependencies.noVersion', 'down']])
})

test('what one market says shows while the other keeps silent', async () => {
  const silence = () => new Promise<never>(() => {})
  vi.spyOn(curseforgeClient, 'getModFiles').mockImplementation(silence)
  vi.spyOn(curseforgeClient, 'getFiles').mockImplementation(silence)
  vi.spyOn(curseforgeClient, 'getMods').mockImplementation(silence)
  vi.spyOn(modrinthClient, 'getProjects').mockImplementation(async (ids) => ids.map((id) => ({ id, categories: ['library'] })) as never)
  vi.spyOn(modrinthClient, 'getProject').mockImplementation(async (id) => ({ id, slug: id }) as never)
  vi.spyOn(modrinthClient, 'getProjectVersions').mockImplementation(async (id) => [version(id)] as never)
  const dependencies = [{ dependency_type: 'required', project_id: 'api' }]
  vi.spyOn(modrinthClient, 'getProjectVersionsByHash').mockResolvedValue({ a: version('a', 'old', { dependencies }) } as never)
  const mods = [createMod('a', 'm'), createMod('x', 'c')]
  const [upgrades, missing, unused] = [vi.fn(), vi.fn(), vi.fn()]
  void findUpgrades(mods, runtime, { policy: 'curseforge', skipVersion: false, hasCurseforge: true, cache, onFound: upgrades })
  void findMissingDependencies(mods, runtime, { hasCurseforge: true, cache, onFound: missing })
  void findUnusedLibraries(mods, ['fabric'], true, unused)
  await expect.poll(() => upgrades.mock.lastCall?.[0].plans.get('a')?.file.path).toBe('mods/a-new.jar')
  await expect.poll(() => missing.mock.lastCall?.[0].missing).toMatchObject([{ slug: 'api' }])
  await expect.poll(() => unused.mock.lastCall?.[0]).toEqual([mods[0]])
})

test('only libraries that nobody needs can go', async () => {
  vi.spyOn(modrinthClient, 'getProjects').mockImplementation(async (ids) => ids.map((id) => ({ id, categories: id === 'game' ? [] : ['library'] })) as never)
  const dependencies = { quilt: [{ modId: 'used' }, { modId: 'free', isUnwanted: true }], fabric: [{ modId: 'alias' }], forge: [{ modId: 'free' }] }
  const mods = [
    createMod('game', 'm', { dependencies }),
    createMod('used', 'm'),
    createMod('aliased', 'm', { provideRuntime: { alias: '1' } }),
    createMod('other', 'm', { provideRuntime: { alias: '2' } }),
    createMod('free', 'm'),
    createMod('off', 'm', { enabled: false }),
    createMod('deep', 'm'),
    createMod('deeper', 'm'),
    createMod('carrier', '', {
      ...{ fabric: [{ id: 'carrier' }, { id: 'inner', depends: { deep: '*' } }], neoforge: { carriedNeeds: ['deeper'] } },
    } as unknown as Partial<ModFile>),
  ]
  expect((await findUnusedLibraries(mods, ['quilt', 'fabric'], true)).map(({ name }) => name)).toEqual(['free'])
})

test.each([
  [[], []],
  [['CurseForge'], ['errors.ServerUnreachable']],
])('mods that a slow market recognises in the end are searched, too, and a silent one is named: %s', async (silent, expected) => {
  const mods = shallowRef([createMod('a')])
  const search = vi.fn(async () => [])
  const awaitMarkets = async () => {
    mods.value = [createMod('a', 'm')]
    return silent
  }
  const { failures, searched } = await searchIdentified({ mods, awaitMarkets, identify: async () => false } as unknown as InstanceMods, search)
  expect(failures.map((failure) => (failure as Error).message)).toEqual(expected)
  expect(search).toHaveBeenCalledTimes(2)
  expect(search).toHaveBeenLastCalledWith(searched)
  expect(searched).toBe(mods.value)
})
