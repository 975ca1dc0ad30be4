import { inject, ref, watch, type Ref } from 'vue'
import { kSelectedVersion, type ProjectDetail, type ProjectVersion } from './ProjectDetail.ts'

interface Source {
  detail: ProjectDetail
  versions: ProjectVersion[]
  loading?: boolean
}

/**
 * The version that the user looks at: the installed one at first, else the newest, until they choose another. What they
 * chose holds until they look at another project.
 */
export function useSelectedVersion(source: Source): Ref<ProjectVersion | undefined> {
  const selected = inject(kSelectedVersion, () => ref<ProjectVersion>(), true)
  // Whatever was shown until now is replaced.
  let isNew = true
  watch([() => source.detail, () => source.loading], () => (isNew = true))
  watch(
    [() => source.versions, () => source.detail.id],
    ([versions, id], [, idBefore]) => {
      const chosen = isNew || id !== idBefore ? undefined : versions.find((version) => version.id === selected.value?.id)
      isNew = false
      selected.value = chosen ?? versions.find(({ installed }) => installed) ?? versions[0]
    },
    { immediate: true },
  )
  return selected
}
