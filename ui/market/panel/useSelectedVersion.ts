import { inject, ref, watch, type Ref } from 'vue'
import { getSwitchedPath } from '#shared/instances/switchedMods'
import { kSelectedVersion, type ProjectDetail, type ProjectVersion } from './ProjectDetail.ts'

interface Source {
  detail: ProjectDetail
  versions: ProjectVersion[]
  loading?: boolean
}

/**
 * The version that the user looks at: the installed one at first, else the newest, until they choose another. What they
 * chose holds until they look at another project, or until it was installed and made room for yet another.
 */
export function useSelectedVersion(source: Source): Ref<ProjectVersion | undefined> {
  const selected = inject(kSelectedVersion, () => ref<ProjectVersion>(), true)
  /** The id of what was selected for the user. Any other is their own choice. */
  let offered: string | undefined
  let isChosen = false
  /** The id of what was selected when it was installed. */
  let used: string | undefined
  // What was offered before all had arrived is replaced.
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
      // Of several, the game uses the one that is on.
      selected.value = kept ?? versions.find(({ installed, disabled }) => installed && !disabled) ?? versions.find(({ installed }) => installed) ?? versions[0]
      offered = selected.value?.id
      if (selected.value?.installed) used = offered
    },
    { immediate: true },
  )
  return selected
}

/** A file that no market knows is named by its path, which changes when it is switched on or off. */
function findVersion(versions: ProjectVersion[], id = ''): ProjectVersion | undefined {
  return versions.find((version) => version.id === id) ?? versions.find((version) => version.id === getSwitchedPath(id))
}
