import { computed, watch, type Ref } from 'vue'
import type { ProjectFile } from '../../instance/content/ProjectFile.ts'
import type { ProjectVersion } from './ProjectDetail.ts'

/**
 * Connects the selected version to its installed file.
 * @param updating set while the file is being enabled or disabled, until the list of files changes
 */
export function useInstalledVersionState<File extends ProjectFile>(
  version: Ref<ProjectVersion | undefined>,
  installed: Ref<File[]>,
  updating: Ref<boolean>,
  enable: (file: File) => void,
  disable: (file: File) => void,
) {
  const file = computed(() => {
    const id = version.value?.id
    if (id === undefined) return undefined
    return installed.value.find(({ path, modrinth, curseforge }) => modrinth?.versionId === id || curseforge?.fileId === Number(id) || path === id)
  })

  watch(installed, () => (updating.value = false))

  return {
    file,
    installed: computed(() => !!file.value),
    hasInstalledVersion: computed(() => installed.value.length > 0),
    enabled: computed({
      get: () => file.value?.enabled ?? false,
      set(enabled) {
        if (!file.value) return
        updating.value = true
        if (enabled) enable(file.value)
        else disable(file.value)
      },
    }),
  }
}
