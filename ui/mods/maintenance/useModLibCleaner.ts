import { computed, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import { getSwitchedPath } from '#shared/instances/switchedMods'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { InstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'
import { findUnusedLibraries, listUnneeded } from './findUnusedLibraries.ts'
import { searchIdentified } from './searchIdentified.ts'
import { toInstanceFile, useFileProposal } from './useFileProposal.ts'

type ModLibCleaner = ReturnType<typeof useModLibCleaner>
export const kModLibCleaner: InjectionKey<ModLibCleaner> = Symbol('mod-lib-cleaner')

/** Finds libraries that no mod of the instance needs, and lets the user disable them. */
export function useModLibCleaner(path: Ref<string>, instanceMods: InstanceMods, hasCurseforge: Ref<boolean>) {
  const { mods, allowLoaders } = instanceMods
  const unusedMods = shallowRef<ModFile[]>([])
  const { propose, error: installError } = useFileProposal(path, () => (unusedMods.value = []))

  const { refresh, refreshing, error } = useRefreshable(async () => {
    const instance = path.value
    const show = (found: ModFile[]) => instance === path.value && (unusedMods.value = withoutNeeded(found))
    const { failures } = await searchIdentified(instanceMods, (present) =>
      findUnusedLibraries(present, allowLoaders.value, hasCurseforge.value, show).then(
        () => [],
        (error) => [error],
      ),
    )
    if (instance === path.value && failures.length) throw failures
  })
  /** Leaves out libraries that are needed by now, such as by a mod that was installed after the search. */
  function withoutNeeded(found: ModFile[]) {
    const names = new Set(listUnneeded(mods.value, allowLoaders.value).map(({ fileName }) => fileName))
    return found.filter(({ fileName }) => names.has(fileName))
  }
  watch(mods, () => {
    error.value = undefined
    if (unusedMods.value.length) unusedMods.value = withoutNeeded(unusedMods.value)
  })

  return {
    unusedMods,
    refresh,
    refreshing,
    error: computed(() => installError.value ?? error.value),
    apply() {
      const files = unusedMods.value.map(toInstanceFile)
      propose(
        files,
        files.map((file) => ({ ...file, path: getSwitchedPath(file.path) })),
      )
    },
  }
}
