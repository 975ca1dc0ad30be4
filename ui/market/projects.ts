import { computed, inject, toValue, watch, type MaybeRefOrGetter, type Ref } from 'vue'
import type { CurseforgeFile, CurseforgeMod, CurseforgePage, ModLoaderType } from '#shared/market/curseforge'
import type { ModrinthProject, ModrinthVersion } from '#shared/market/modrinth'
import { type CachedFetch, getQueryKey, kFetchCacheConfig, useCachedFetch } from '../shell/cache/fetchCache.ts'
import { curseforgeClient, modrinthClient } from './clients.ts'
import { gatherRequests } from './gatherRequests.ts'

// What pages look up of single projects. Show it with `useCachedFetch`, or read it once with `getCached`.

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

/** The files that run on a version of the game, the newest first. */
export const useCurseforgeProjectFiles = (
  modId: MaybeRefOrGetter<number | undefined>,
  gameVersion: MaybeRefOrGetter<string | undefined>,
  loaderType: MaybeRefOrGetter<ModLoaderType | undefined>,
): CachedFetch<CurseforgePage<CurseforgeFile>> => ({
  key: () => (toValue(modId) ? getQueryKey(`/curseforge/${toValue(modId)}/files`, { gameVersion, modLoaderType: loaderType }) : undefined),
  fetcher: (signal) =>
    curseforgeClient.getModFiles(
      { modId: toValue(modId)!, gameVersion: toValue(gameVersion), modLoaderType: toValue(loaderType) || undefined },
      signal,
    ),
})

/** @param projectId the project's id or its name in addresses */
export const useCachedModrinthProject = (projectId: MaybeRefOrGetter<string | undefined>): CachedFetch<ModrinthProject> => ({
  key: () => (toValue(projectId) ? `/modrinth/${toValue(projectId)}` : undefined),
  fetcher: () => getProject(toValue(projectId)!),
})

/** The versions of a project, the newest first; all of them when no filter is given. */
export const useModrinthProjectVersions = (
  projectId: MaybeRefOrGetter<string>,
  featured?: MaybeRefOrGetter<boolean | undefined>,
  loader?: MaybeRefOrGetter<string | string[] | undefined>,
  gameVersions?: MaybeRefOrGetter<string[] | undefined>,
): CachedFetch<ModrinthVersion[]> => ({
  key: () =>
    `/modrinth/versions/${toValue(projectId)}?featured=${toValue(featured) ?? ''}&loaders=${toValue(loader) ?? ''}` +
    `&gameVersions=${toValue(gameVersions)?.join(',') ?? ''}`,
  fetcher(signal) {
    const loaders = [toValue(loader) ?? []].flat()
    const filter = { featured: toValue(featured), loaders: loaders.length ? loaders : undefined, gameVersions: toValue(gameVersions) }
    return modrinthClient.getProjectVersions(toValue(projectId), filter, signal)
  },
})

/** A project, kept up to date. */
export function useModrinthProject(projectId: Ref<string>) {
  const cache = inject(kFetchCacheConfig, undefined)?.cache
  const { data, isValidating, error, mutate } = useCachedFetch(useCachedModrinthProject(projectId))
  watch(data, (project) => {
    // Everybody else looks for it under its id, and not under its name in addresses.
    if (project && project.slug === projectId.value) cache?.delete(`/modrinth/${project.slug}`)
  })
  return { project: computed(() => data.value), isValidating, error, refresh: () => mutate() }
}
