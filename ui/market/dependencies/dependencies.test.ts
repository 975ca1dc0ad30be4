/*
 * Tests the search for dependencies on both markets with the one small graph in `NEEDS`. The
 * mocked clients answer from that graph, Modrinth with the slugs as ids and CurseForge with
 * numbers derived from them. The graph has a cycle, a project reached by two ways, an incompatible
 * one and one without versions, and the tests compare which projects are found, with what type and
 * through which parent.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { CurseforgeFile } from '#shared/market/curseforge'
import type { ModrinthVersion, ModrinthVersionDependency } from '#shared/market/modrinth'
import type { FetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { curseforgeClient, modrinthClient } from '../clients.ts'
import { useCurseforgeFileDependencies } from './curseforgeDependencies.ts'
import { useModrinthVersionDependencies } from './modrinthDependencies.ts'

/** What each project needs, such as "b+ c?": b must be there, c may, d! must not. */
const NEEDS: Record<string, string> = {
  start: 'a? shared+ missing? other! start+',
  a: 'b+ shared+',
  b: 'c+',
  shared: 'start+',
  other: 'c+',
}
/**
 * For each mark, the name of the relation at Modrinth and its number at CurseForge.
 */
const RELATIONS = { '+': ['required', 3], '?': ['optional', 2], '!': ['incompatible', 5] } as const
/**
 * "b+ shared+" gives b and shared, both with ['required', 3]. A slug without an entry, such as c,
 * needs nothing.
 */
const parse = (slug: string) => (NEEDS[slug]?.split(' ') ?? []).map((text) => ({ slug: text.slice(0, -1), relation: RELATIONS[text.at(-1) as '+'] }))

const slugs = [...Object.keys(NEEDS), 'c', 'missing']
/**
 * Counts from 1, so the mocks find the slug again at `id - 1`: start is 1, a is 2, c is 6 and
 * missing is 7.
 */
const idOf = (slug: string) => slugs.indexOf(slug) + 1
/**
 * Besides the needs from the graph, every version gets a required dependency without a project,
 * which must not show up in the results.
 */
const version = (slug: string) =>
  ({
    id: `${slug}-1`,
    name: slug,
    project_id: slug,
    loaders: ['fabric'],
    game_versions: ['1.20.1'],
    dependencies: [
      ...parse(slug).map(({ slug: id, relation }) => ({ project_id: id, version_id: null, dependency_type: relation[0] })),
      { project_id: null, version_id: null, dependency_type: 'required' } satisfies ModrinthVersionDependency,
    ],
  }) as unknown as ModrinthVersion
/**
 * File ids are ten times the mod id, 60 for mod 6, so the two cannot be mistaken for each other
 * here.
 */
const file = (slug: string) =>
  ({ id: idOf(slug) * 10, modId: idOf(slug), gameVersions: ['1.20.1'], dependencies: parse(slug).map((each) => ({ modId: idOf(each.slug), relationType: each.relation[1] })) }) as CurseforgeFile

const fit = { minecraft: '1.20.1', loaders: ['fabric'] }
/**
 * This cache remembers nothing, so answers come from the mocks and not from an earlier test.
 */
const config = { cache: { get: () => undefined, set: () => {} }, dedupingInterval: 0 } as unknown as FetchCacheConfig

beforeEach(() => {
  vi.spyOn(modrinthClient, 'getProject').mockImplementation(async (id) => ({ id, title: id }) as never)
  vi.spyOn(modrinthClient, 'getProjects').mockImplementation(async (ids) => ids.map((id) => ({ id, title: id })) as never)
  // The project `missing` exists but has no versions. As start needs it only optionally, it is
  // dropped from the results without an error.
  vi.spyOn(modrinthClient, 'getProjectVersions').mockImplementation(async (id) => (id === 'missing' ? [] : [version(id)]))
  vi.spyOn(curseforgeClient, 'getMod').mockImplementation(async (id) => ({ id, name: slugs[id - 1] }) as never)
  vi.spyOn(curseforgeClient, 'getMods').mockImplementation(async (ids) => ids.map((id) => ({ id, name: slugs[id - 1] })) as never)
  vi.spyOn(curseforgeClient, 'getModFiles').mockImplementation(async ({ modId }) => ({ data: slugs[modId - 1] === 'missing' ? [] : [file(slugs[modId - 1]!)] }) as never)
})

test('each project that a version on Modrinth depends on is listed once, whatever needs it first', async () => {
  const found = await useModrinthVersionDependencies(version('start'), fit, config).fetcher()
  // b and c are required by their parents, yet count as optional because the way to them begins
  // with the optional a. shared is needed by a as well, but is listed as a direct need of start.
  // start itself is not listed, although shared and start name it.
  expect(found.map(({ project, type, parent }) => [project.id, type, parent?.id])).toEqual([
    ['a', 'optional', undefined],
    ['b', 'optional', 'a'],
    ['c', 'optional', 'b'],
    ['shared', 'required', undefined],
  ])
})

test('the same for a file of CurseForge, which looks at what the next one above says', async () => {
  const found = await useCurseforgeFileDependencies(file('start'), fit, config).fetcher()
  // b gets 2, the relation from start to a, and c gets 3, the relation from a to b. The 2 that b
  // ends up with does not pass on to c.
  expect(found.map(({ project, type, parent }) => [project.name, type, parent?.name])).toEqual([
    ['a', 2, undefined],
    ['b', 2, 'a'],
    ['c', 3, 'b'],
    ['shared', 3, undefined],
  ])
})

test('a version that is named is taken, wherever it is for; without one that is required nothing can be installed', async () => {
  const named = { ...version('c'), dependencies: [{ project_id: 'b', version_id: 'b-0', dependency_type: 'required' as const }] }
  vi.spyOn(modrinthClient, 'getProjectVersion').mockResolvedValue({ ...version('b'), id: 'b-0', dependencies: [] })
  // A search by game would give b-1 from the mocks, so b-0 shows that the named version was
  // requested.
  expect(await useModrinthVersionDependencies(named, fit, config).fetcher()).toMatchObject([{ recommendedVersion: { id: 'b-0' } }])
  // The graph above needs the same project optionally and goes on without it. When it is required,
  // the whole search fails, and the message names both sides.
  const lacking = { ...named, dependencies: [{ project_id: 'missing', version_id: null, dependency_type: 'required' as const }] }
  await expect(useModrinthVersionDependencies(lacking, fit, config).fetcher()).rejects.toThrow('c needs missing')
})
