import { inject, shallowRef, toValue, watch } from 'vue'
import type { ProjectEntry } from '../content/ProjectEntry.ts'
import { type CachedFetch, type FetchCacheConfig, getCached, kFetchCacheConfig } from '../shell/cache/fetchCache.ts'
import { useMarketKeys } from '../shell/models/useMarketKeys.ts'
import { useCachedModrinthProject, useCurseforgeProject } from './projects.ts'

type Summary = Pick<ProjectEntry, 'icon' | 'title' | 'description' | 'downloadCount' | 'followerCount'>

/**
 * What a market says of a project of which the list only knows that it has it. Empty until it is there, and when nothing
 * can be had.
 */
export function useProjectSummary(getEntry: () => ProjectEntry | undefined) {
  const config = inject(kFetchCacheConfig, undefined)
  const { hasCurseforge } = useMarketKeys()
  const summary = shallowRef<Summary>()

  watch(
    [() => getEntry()?.id, hasCurseforge],
    async ([id]) => {
      summary.value = undefined
      const entry = getEntry()
      if (!config || !entry || entry.modrinth || entry.curseforge) return
      const found = await fetchSummary(entry, hasCurseforge.value, config).catch(() => undefined)
      if (getEntry()?.id === id) summary.value = found
    },
    { immediate: true },
  )
  return summary
}

async function fetchSummary(
  { modrinthProjectId, curseforgeProjectId }: ProjectEntry,
  hasCurseforge: boolean,
  config: FetchCacheConfig,
): Promise<Summary | undefined> {
  if (modrinthProjectId) {
    const summary = summarize(useCachedModrinthProject(modrinthProjectId), ({ icon_url: icon, title, description, downloads, followers }) => ({
      ...{ icon: icon ?? '', title, description, downloadCount: downloads, followerCount: followers },
    }))
    return getCached(summary, config)
  }
  if (!curseforgeProjectId || !hasCurseforge) return undefined
  const summary = summarize(useCurseforgeProject(curseforgeProjectId), ({ logo, name, summary: description, downloadCount, thumbsUpCount = 0 }) => ({
    ...{ icon: logo?.url ?? '', title: name, description, downloadCount, followerCount: thumbsUpCount },
  }))
  return getCached(summary, config)
}

/** A project comes with its long description: those of a few hundred rows would leave no room in the cache for anything else. */
const summarize = <Project>({ key, fetcher }: CachedFetch<Project>, pick: (project: Project) => Summary): CachedFetch<Summary> => ({
  key: () => `${toValue(key)}/summary`,
  fetcher: async (signal) => pick(await fetcher(signal)),
})
