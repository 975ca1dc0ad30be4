import type { Ref } from 'vue'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { getQueryKey, useCachedFetch } from '../../shell/cache/fetchCache.ts'
import type { GameFit } from '../GameFit.ts'
import { findDependencies } from './findDependencies.ts'
import type { NeedsMarket } from './NeedsMarket.ts'

/** What a version depends on, to be shown. Who installs it walks anew, as the game may have changed since. */
export function useDependencies<Project, Version>(
  market: NeedsMarket<Project, Version>,
  version: Readonly<Ref<Version | undefined>>,
  project: Readonly<Ref<Project | undefined>>,
  { fit, installed }: { fit: Ref<GameFit>; installed: Readonly<Ref<ProjectFile[]>> },
) {
  return useCachedFetch({
    key: () => version.value && getQueryKey(`/${market.name}/needs/${market.describeVersion(version.value).id}`, { ...fit.value }),
    fetcher: () => findDependencies(market, { version: version.value!, project: project.value }, fit.value, installed.value),
  })
}
