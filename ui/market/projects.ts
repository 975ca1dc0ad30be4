import { computed, inject, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import type { CurseforgeFile, CurseforgeMod, ModLoaderType } from '#shared/market/curseforge'
import type { ModrinthProject, ModrinthVersion } from '#shared/market/modrinth'
import { type CachedFetch, getQueryKey, kFetchCacheConfig, useCachedFetch } from '../shell/cache/fetchCache.ts'
import { curseforgeClient, modrinthClient } from './clients.ts'
import { type GameFit, getCompatibleLoaders } from './GameFit.ts'
import { gatherRequests } from './gatherRequests.ts'
import { getCurseforgeFileModLoaders, getLoaderTypes } from './loaders.ts'

// Requests for single projects at the markets. Show the answer with `useCachedFetch`, or read it once with `getCached`.

const getMod = gatherRequests<number, CurseforgeMod>(
  (id) => curseforgeClient.getMod(id),
  (ids) => curseforgeClient.getMods(ids),
  (mods, id) => mods.find((mod) => mod.id === id),
)

const getProject = gatherRequests<string, ModrinthProject>(
  (id) => modrinthClient.getProject(id),
  (ids) => modrinthClient.getProjects(ids),
  (projects, id) => projects.find((project) => project.id === id || project.slug === id),
)

export const useCurseforgeProject = (modId: MaybeRefOrGetter<number | undefined>): CachedFetch<CurseforgeMod> => ({
  key: () => (toValue(modId) ? `/curseforge/${toValue(modId)}` : undefined),
  fetcher: () => getMod(toValue(modId)!),
})

/** The files of a project that suit a game, newest first; all files without `fit`. */
export const useCurseforgeProjectFiles = (modId: MaybeRefOrGetter<number | undefined>, fit?: MaybeRefOrGetter<GameFit>): CachedFetch<CurseforgeFile[]> => ({
  key: () => (toValue(modId) ? getQueryKey(`/curseforge/${toValue(modId)}/files`, describeFit(toValue(fit))) : undefined),
  async fetcher(signal) {
    const { minecraft: gameVersion, loaders } = toValue(fit) ?? ANY
    const ask = async (modLoaderType?: ModLoaderType) =>
      (await curseforgeClient.getModFiles({ modId: toValue(modId)!, gameVersion, modLoaderType }, signal)).data
    return findFitting({ minecraft: gameVersion, loaders }, async (names) => {
      const types = getLoaderTypes(names)
      if (!types.length) return ask()
      const own = types.length === 1 ? await ask(types[0]) : []
      if (own.length) return own
      // Filter the files here, as CurseForge can only filter by one mod loader, and old files name none.
      return (await ask()).filter((file) => {
        const runsOn = getCurseforgeFileModLoaders(file)
        return !runsOn.length || names.some((name) => runsOn.includes(name))
      })
    })
  },
})

/**
 * Request for a project at Modrinth.
 * @param projectId the project's id or slug
 */
export const useCachedModrinthProject = (projectId: MaybeRefOrGetter<string | undefined>): CachedFetch<ModrinthProject> => ({
  key: () => (toValue(projectId) ? `/modrinth/${toValue(projectId)}` : undefined),
  fetcher: () => getProject(toValue(projectId)!),
})

/** The versions of a project that suit a game, newest first; all versions without `fit`. */
export const useModrinthProjectVersions = (projectId: MaybeRefOrGetter<string>, fit?: MaybeRefOrGetter<GameFit>): CachedFetch<ModrinthVersion[]> => ({
  key: () => getQueryKey(`/modrinth/versions/${toValue(projectId)}`, describeFit(toValue(fit))),
  fetcher(signal) {
    const { minecraft, loaders } = toValue(fit) ?? ANY
    const gameVersions = minecraft ? [minecraft] : undefined
    return findFitting({ minecraft, loaders }, (names) =>
      modrinthClient.getProjectVersions(toValue(projectId), { loaders: names.length ? names : undefined, gameVersions }, signal),
    )
  },
})

const ANY: GameFit = { minecraft: '', loaders: [] }
const describeFit = ({ minecraft, loaders } = ANY) => ({ gameVersion: minecraft, loaders: loaders.join() })

/**
 * Finds files for the game's own mod loaders. If there are none, finds files for other loaders that the game also runs.
 * @param find returns the files for some mod loaders
 */
async function findFitting<File>(fit: GameFit, find: (loaders: string[]) => Promise<File[]>): Promise<File[]> {
  const own = await find(fit.loaders)
  const standIns = getCompatibleLoaders(fit)
  return own.length || !standIns.length ? own : find(standIns)
}

export function useModrinthProject(projectId: Ref<string>) {
  const cache = inject(kFetchCacheConfig, undefined)?.cache
  const { data, isValidating, error, mutate } = useCachedFetch(useCachedModrinthProject(projectId))
  watch(data, (project) => {
    // Remove the cached project under its slug: all other pages look for it under its id.
    if (project && project.slug === projectId.value) cache?.delete(`/modrinth/${project.slug}`)
  })
  return { project: computed(() => data.value), isValidating, error, refresh: () => mutate() }
}
