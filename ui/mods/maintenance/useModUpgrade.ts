/*
 * Finds newer files for an instance's mods and hands them over for installation in one go. A
 * refresh fills a map of plans, keyed by row id, while the search is still running, and upgrade()
 * turns the whole map into a single proposal. Plans belong to one combination of instance path and
 * runtime: a change of either empties the map, and answers to an earlier combination are dropped.
 */
import { useLocalStorage } from '@vueuse/core'
import { computed, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { ModFile } from '../../instance/mods/ModFile.ts'
import type { InstanceMods } from '../../instance/mods/useInstanceMods.ts'
import { kFetchCacheConfig } from '../../shell/cache/fetchCache.ts'
import { injection } from '../../shell/models/injection.ts'
import { useRefreshable } from '../../shell/services/useRefreshable.ts'
import { basename } from '../../shell/util/basename.ts'
import { useGroupHandover } from '../groups/useGroupHandover.ts'
import { isInstalled, withoutCopies } from './createMissingSearch.ts'
import { findUpgrades, type UpgradePolicy, type Upgrades } from './findUpgrades.ts'
import { searchIdentified } from './searchIdentified.ts'
import { toInstanceFile, useFileProposal } from './useFileProposal.ts'

type ModUpgrade = ReturnType<typeof useModUpgrade>
export const kModUpgrade: InjectionKey<ModUpgrade> = Symbol('kModUpgrade')

/**
 * Shared by every reset, so it must not be mutated. Assigning it again while it is already in
 * place triggers nothing, as a shallowRef compares by identity.
 */
const noPlans: Upgrades['plans'] = new Map()

export function useModUpgrade(path: Ref<string>, runtime: Ref<RuntimeVersions>, instanceMods: InstanceMods, hasCurseforge: Ref<boolean>) {
  const { mods } = instanceMods
  const cache = injection(kFetchCacheConfig)
  const handOverGroups = useGroupHandover()
  // The key is a getter, so the setting follows the selected instance. Nothing is stored until a
  // value is set.
  const upgradePolicy = useLocalStorage<UpgradePolicy>(() => `modsUpgradePolicy:${path.value}`, 'modrinth', { writeDefaults: false })
  const skipVersion = useLocalStorage(() => `modsUpgradeSkipVersion:${path.value}`, false, { writeDefaults: false })

  /** Available upgrades, by the ids of the mods' rows. */
  const plans = shallowRef(noPlans)
  /** The instance's mods at the time of the last complete search for upgrades. */
  const checkedMods = shallowRef<ModFile[]>()
  const { propose, installing, error: installError } = useFileProposal(path, () => (plans.value = noPlans))

  // A string compares by value, so a new runtime object with the same content neither clears the
  // plans nor invalidates a running search.
  const question = computed(() => JSON.stringify([path.value, runtime.value]))
  const { refresh, refreshing, error } = useRefreshable(async (options: { skipVersion: boolean; policy: UpgradePolicy }) => {
    const asked = question.value
    // Partial results pass the same test as the final one: if another instance is selected during
    // the search, its map stays untouched.
    const show = (found: Upgrades) => asked === question.value && (plans.value = withPresentFiles(found.plans))
    const { failures, searched } = await searchIdentified(
      instanceMods,
      async (present) => (await findUpgrades(present, runtime.value, { ...options, hasCurseforge: hasCurseforge.value, cache, onFound: show })).failures,
    )
    if (asked !== question.value) return
    // Kept by reference, because "checked" compares identity: a new list of mods makes it false.
    // After a failure it stays undefined, so an incomplete search does not count as a check.
    checkedMods.value = failures.length ? undefined : searched
    // Show the errors. The mods for which an upgrade was found can be upgraded nevertheless.
    if (failures.length) throw failures
  })
  watch(question, () => {
    plans.value = noPlans
    checkedMods.value = undefined
    error.value = undefined
  })
  // Keeps a plan only while its filePath equals the file name of a present mod. Once a.jar is
  // gone, the plan for a.jar goes too.
  function withPresentFiles(plans: Upgrades['plans']) {
    const names = new Set(mods.value.map(({ fileName }) => fileName))
    return new Map([...plans].filter(([, { filePath }]) => names.has(filePath)))
  }
  watch(mods, () => {
    if (plans.value.size) plans.value = withPresentFiles(plans.value)
  })

  return {
    refresh,
    refreshing,
    /** Whether upgrades were searched for exactly the mods that the instance has now. */
    checked: computed(() => checkedMods.value === mods.value),
    error: computed(() => installError.value ?? error.value),
    skipVersion,
    upgradePolicy,
    plans: computed(() => (installing.value ? new Map([...plans.value].map(([id, plan]) => [id, { ...plan, updating: true }])) : plans.value)),
    upgrading: installing,
    upgrade() {
      const all = [...plans.value.values()]
      // Some dependencies of the new versions may have been installed since the check.
      const libraries = withoutCopies(all.flatMap(({ missing }) => missing)).filter((each) => !isInstalled(each, mods.value))
      // Pairs each old file name with the bare name of its successor, so "mods/a-2.jar" is passed
      // on as "a-2.jar". Libraries are left out, as they replace nothing.
      void handOverGroups(
        path.value,
        all.map(({ mod, file }) => [mod.fileName, basename(file.path, '/')]),
      )
      propose(
        all.map(({ mod }) => toInstanceFile(mod)),
        [...all, ...libraries].map(({ file }) => file),
      )
    },
  }
}
