import { promiseTimeout } from '@vueuse/core'
import { computed, onScopeDispose, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { InstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'
import { isInstalled, type Missing, type MissingDependency } from './createMissingSearch.ts'
import { findMissingDependencies } from './findMissingDependencies.ts'
import { searchIdentified } from './searchIdentified.ts'
import { useFileProposal } from './useFileProposal.ts'

type ModDependenciesCheck = ReturnType<typeof useModDependenciesCheck>
export const kModDependenciesCheck: InjectionKey<ModDependenciesCheck> = Symbol('mod-dependencies-check')

/** Time, in ms, for the main process to correct the game version and mod loader in the instance's record. */
const CORRECTION = 500

export function useModDependenciesCheck(
  path: Ref<string>,
  runtime: Ref<RuntimeVersions>,
  instanceMods: InstanceMods,
  hasCurseforge: Ref<boolean>,
  refreshResolvedVersion: () => Promise<unknown>,
) {
  const { mods } = instanceMods
  const cache = injection(kFetchCacheConfig)
  const found = shallowRef<MissingDependency[]>([])
  const installation = computed(() => found.value.filter((each) => !isInstalled(each, mods.value)))
  /** The instance's mods at the time of the last complete check for missing libraries. */
  const checkedMods = shallowRef<ModFile[]>()
  function forget() {
    found.value = []
    checkedMods.value = undefined
  }
  const { propose, installing, error: installError } = useFileProposal(path, forget)

  const { refresh, refreshing, error } = useRefreshable(async () => {
    const instance = path.value
    // If the installed version has another mod loader than the instance's record, this corrects the record.
    await refreshResolvedVersion()
    await promiseTimeout(CORRECTION)
    const show = ({ missing }: Missing) => instance === path.value && (found.value = missing)
    const { failures, searched } = await searchIdentified(
      instanceMods,
      async (present) => (await findMissingDependencies(present, runtime.value, { hasCurseforge: hasCurseforge.value, cache, onFound: show })).failures,
    )
    if (instance !== path.value) return
    checkedMods.value = failures.length ? undefined : searched
    // Show the errors. The missing libraries that were found can be installed nevertheless.
    if (failures.length) throw failures
  })
  function reset() {
    forget()
    error.value = undefined
  }
  watch(path, reset)

  return {
    installation,
    /** Whether the check is up to date. A mod that was added or recognised by a market since then may need more libraries. */
    checked: computed(() => checkedMods.value === mods.value),
    refresh,
    refreshing,
    error: computed(() => installError.value ?? error.value),
    installing,
    apply: () =>
      propose(
        [],
        installation.value.map(({ file }) => file),
      ),
    /** Discards the results of the check when the calling page is closed. */
    effect: () => onScopeDispose(reset),
  }
}
