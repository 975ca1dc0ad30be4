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
  /** The mods as they were when a check had an answer for each of them. */
  const checkedMods = shallowRef<ModFile[]>()
  function forget() {
    found.value = []
    checkedMods.value = undefined
  }
  const { propose, installing, error: installError } = useFileProposal(path, forget)

  const { refresh, refreshing, error } = useRefreshable(async () => {
    const instance = path.value
    // The version that is installed may correct what the instance says of its loader.
    await refreshResolvedVersion()
    const [isIdentified] = await Promise.all([identify(), promiseTimeout(CORRECTION)])
    const present = mods.value
    const show = ({ missing }: Missing) => instance === path.value && (found.value = missing)
    const { failures } = await findMissingDependencies(present, runtime.value, { hasCurseforge: hasCurseforge.value, cache, onFound: show })
    if (instance !== path.value) return
    checkedMods.value = isIdentified && !failures.length ? present : undefined
    // What was found can be installed all the same.
    if (failures.length) throw failures
  })
  function reset() {
    forget()
    error.value = undefined
  }
  watch(path, reset)

  return {
    installation,
    /** Not once there is a new mod, or a market has recognised one: it may lack something. */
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
    /** What was found holds for as long as the page that calls this is open. */
    effect: () => onScopeDispose(reset),
  }
}
