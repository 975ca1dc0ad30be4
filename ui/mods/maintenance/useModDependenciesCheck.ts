import { promiseTimeout } from '@vueuse/core'
import { computed, onScopeDispose, ref, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { InstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'
import { isInstalled, type Missing, type MissingDependency } from './createMissingSearch.ts'
import { findMissingDependencies } from './findMissingDependencies.ts'
import { useFileProposal } from './useFileProposal.ts'

type ModDependenciesCheck = ReturnType<typeof useModDependenciesCheck>
export const kModDependenciesCheck: InjectionKey<ModDependenciesCheck> = Symbol('mod-dependencies-check')

/** Long enough for a corrected record to come back, in milliseconds. */
const CORRECTION = 500

/** Finds what the mods of the instance need and lack, and lets the user install it. */
export function useModDependenciesCheck(
  path: Ref<string>,
  runtime: Ref<RuntimeVersions>,
  { mods, identify }: Pick<InstanceMods, 'mods' | 'identify'>,
  hasCurseforge: Ref<boolean>,
  refreshResolvedVersion: () => Promise<unknown>,
) {
  const cache = injection(kFetchCacheConfig)
  const found = shallowRef<MissingDependency[]>([])
  /** What was lacking at the check may have been installed since. */
  const installation = computed(() => found.value.filter((each) => !isInstalled(each, mods.value)))
  const checked = ref(false)
  function forget() {
    found.value = []
    checked.value = false
  }
  const { propose, installing, error: installError } = useFileProposal(path, forget)

  const { refresh, refreshing, error } = useRefreshable(async () => {
    const instance = path.value
    // The version that is installed may correct what the instance says of its loader.
    await refreshResolvedVersion()
    await Promise.all([identify(), promiseTimeout(CORRECTION)])
    const show = ({ missing }: Missing) => instance === path.value && (found.value = missing)
    const { failures } = await findMissingDependencies(mods.value, runtime.value, { hasCurseforge: hasCurseforge.value, cache, onFound: show })
    if (instance !== path.value) return
    checked.value = !failures.length
    // What was found can be installed all the same.
    if (failures.length) throw failures
  })
  function reset() {
    forget()
    error.value = undefined
  }
  watch(path, reset)
  // A new mod may lack something.
  watch(
    () => mods.value.map(({ fileName }) => fileName).join(),
    () => (checked.value = false),
  )

  return {
    installation,
    checked,
    refresh,
    refreshing,
    error: computed(() => installError.value ?? error.value),
    installing,
    apply: () =>
      propose(
        [],
        installation.value.map(({ file }) => file),
      ),
    /** What was found holds for as long as the page that calls this is open. */
    effect: () => onScopeDispose(reset),
  }
}
