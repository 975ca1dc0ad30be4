import { inject, ref, watch, type Ref } from 'vue'
import { getSwitchedPath } from '#shared/instances/switchedMods'
import { kSelectedVersion, type ProjectDetail, type ProjectVersion } from './ProjectDetail.ts'

interface Source {
  detail: ProjectDetail
  versions: ProjectVersion[]
  loading?: boolean
}

/**
 * The selected version of a project: at first the installed one, otherwise the newest. The user's choice is kept until another
 * project is shown, or until another version replaces the chosen one.
 */
export function useSelectedVersion(source: Source): Ref<ProjectVersion | undefined> {
  const selected = inject(kSelectedVersion, () => ref<ProjectVersion>(), true)
  /** Id of the version that was selected automatically. Any other one is the user's choice. */
  let offered: string | undefined
  let isChosen = false
  /** Id of the installed version that was selected last. */
  let used: string | undefined
  // Whether more data of the project have arrived, so that an automatic selection may be replaced.
  let isNew = true
  watch([() => source.detail, () => source.loading], () => (isNew = true))
  watch(
    [() => source.versions, () => source.detail.id],
    ([versions, id], [, idBefore]) => {
      isChosen = id === idBefore && (isChosen || selected.value?.id !== offered)
      const current = findVersion(versions, selected.value?.id)
      const isReplaced = !!current && !current.installed && current.id === used && versions.some(({ installed }) => installed)
      const kept = !isReplaced && (isChosen || (id === idBefore && (!isNew || current?.installed))) ? current : undefined
      isNew = false
      // If several versions are installed, select the enabled one, as the game uses it.
      selected.value = kept ?? versions.find(({ installed, disabled }) => installed && !disabled) ?? versions.find(({ installed }) => installed) ?? versions[0]
      offered = selected.value?.id
      if (selected.value?.installed) used = offered
    },
    { immediate: true },
  )
  return selected
}

/** Finds a version by id. Files that no market knows have their path as id, which changes when they are disabled. */
function findVersion(versions: ProjectVersion[], id = ''): ProjectVersion | undefined {
  return versions.find((version) => version.id === id) ?? versions.find((version) => version.id === getSwitchedPath(id))
}
