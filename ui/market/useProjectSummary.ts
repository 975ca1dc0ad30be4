import { inject, shallowRef, toValue, watch } from 'vue'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import type { ProjectFile } from '../instance/content/ProjectFile.ts'
import { type CachedFetch, getCached, kFetchCacheConfig } from '../shell/cache/fetchCache.ts'
import { useMarketKeys } from '../shell/models/useMarketKeys.ts'
import { useCachedModrinthProject, useCurseforgeProject } from './projects.ts'

type Summary = Pick<ProjectEntry, 'icon' | 'title' | 'description' | 'downloadCount' | 'followerCount'>

/** Summary of a project from a market, for entries that only have its id. Undefined while it loads, and when the market fails. */
export function useProjectSummary(getEntry: () => ProjectEntry | undefined) {
  const config = inject(kFetchCacheConfig, undefined)
  const { hasCurseforge } = useMarketKeys()
  const summary = shallowRef<Summary>()

  // Returns the entry if it lacks the market's texts. Entries from a market's search contain them already.
  const getUntold = () => {
    const entry = getEntry()
    return entry?.modrinth || entry?.curseforge ? undefined : entry
  }
  const getModrinthId = () => getUntold()?.modrinthProjectId
  const getCurseforgeId = () => (getModrinthId() || !hasCurseforge.value ? undefined : getUntold()?.curseforgeProjectId)

  watch(
    [getModrinthId, getCurseforgeId],
    async ([modrinthId, curseforgeId], _, onCleanup) => {
      let isWanted = true
      onCleanup(() => (isWanted = false))
      summary.value = undefined
      const fetch = findSummary(modrinthId, curseforgeId)
      if (!config || !fetch) return
      const found = await getCached(fetch, config).catch(() => undefined)
      if (isWanted) summary.value = found
    },
    { immediate: true },
  )
  return summary
}

const findSummary = (modrinthId?: string, curseforgeId?: number) =>
  modrinthId ? summarizeModrinth(modrinthId) : curseforgeId ? summarizeCurseforge(curseforgeId) : undefined

/**
 * Looks up the titles of installed files at the markets.
 * @param show receives the titles by the paths of the files
 */
export function useMarketTitles(getFiles: () => ProjectFile[], show: (titles: ReadonlyMap<string, string>) => void) {
  const config = inject(kFetchCacheConfig, undefined)
  const { hasCurseforge } = useMarketKeys()
  watch(getFiles, async (files, _, onCleanup) => {
    let isWanted = true
    onCleanup(() => (isWanted = false))
    if (!config) return
    const found = files.map(async ({ path, modrinth, curseforge }): Promise<[string, string]> => {
      const fetch = findSummary(modrinth?.projectId, hasCurseforge.value ? curseforge?.projectId : undefined)
      const summary = fetch && (await getCached(fetch, config).catch(() => undefined))
      return [path, summary?.title ?? '']
    })
    const all = new Map(await Promise.all(found))
    if (isWanted) show(all)
  })
}

const summarizeModrinth = (id: string) =>
  summarize(useCachedModrinthProject(id), ({ icon_url: icon, title, description, downloads, followers }) => ({
    ...{ icon: icon ?? '', title, description, downloadCount: downloads, followerCount: followers },
  }))

const summarizeCurseforge = (id: number) =>
  summarize(useCurseforgeProject(id), ({ logo, name, summary: description, downloadCount, thumbsUpCount = 0 }) => ({
    ...{ icon: logo?.url ?? '', title: name, description, downloadCount, followerCount: thumbsUpCount },
  }))

/**
 * Turns a request for a project into one that caches only the summary. The long descriptions of a few hundred rows would fill the
 * whole cache.
 */
const summarize = <Project>({ key, fetcher }: CachedFetch<Project>, pick: (project: Project) => Summary): CachedFetch<Summary> => ({
  key: () => `${toValue(key)}/summary`,
  fetcher: async (signal) => pick(await fetcher(signal)),
})
