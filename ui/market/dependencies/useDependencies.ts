/*
 * Looks up the dependencies of the selected version through the fetch cache and returns the cached
 * fetch with its error replaced. The lookup runs again under another key when the version or the
 * fit changes.
 */
import { computed, type Ref } from 'vue'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import { getQueryKey, useCachedFetch } from '../../shell/cache/fetchCache.ts'
import type { GameFit } from '../GameFit.ts'
import type { ProjectKind } from '../projectKinds.ts'
import { findDependencies } from './findDependencies.ts'
import type { NeedsMarket } from './NeedsMarket.ts'

/**
 * Loads the dependencies of a version to show them: the installation looks them up again. `error` includes those that cannot be
 * installed.
 */
export function useDependencies<Project, Version>(
  market: NeedsMarket<Project, Version>,
  version: Readonly<Ref<Version | undefined>>,
  project: Readonly<Ref<Project | undefined>>,
  { fit, kind, installed }: { fit: Ref<GameFit>; kind: ProjectKind; installed: Readonly<Ref<ProjectFile[]>> },
) {
  const found = useCachedFetch({
    // Without a version there is no key, and the assertion in the fetcher relies on that.
    key: () => version.value && getQueryKey(`/${market.name}/dependencies/${market.describeVersion(version.value).id}`, { ...fit.value }),
    fetcher: () => findDependencies(market, { version: version.value!, project: project.value }, { fit: fit.value, kind, installed: installed.value }),
  })
  // A failed fetch wins over lacking dependencies. An empty list is truthy, so its length is
  // checked to keep it from counting as an error.
  const error = computed(() => found.error.value ?? (found.data.value?.lacking.length ? found.data.value.lacking : undefined))
  return { ...found, error }
}
