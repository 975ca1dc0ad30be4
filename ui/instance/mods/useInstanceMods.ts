import { watchThrottled } from '@vueuse/core'
import { computed, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { useSharedState } from '../../shell/services/useSharedState.ts'
import { compareNames } from '../../shell/util/compareNames.ts'
import { RawResourceState } from '../content/RawResourceState.ts'
import { useIsKnown } from '../content/useIsKnown.ts'
import { checkDependencies, combineCompatibility, type DependencyCheck } from './compatibility/checkDependencies.ts'
import { createDictionary } from './compatibility/createDictionary.ts'
import { getAllowedLoaders, getProvidedRuntime } from './compatibility/getProvidedRuntime.ts'
import { createModFileReader } from './getModFileFromResource.ts'
import type { ModFile } from './ModFile.ts'
import { useMarketIdentities } from './useMarketIdentities.ts'

export type InstanceMods = ReturnType<typeof useInstanceMods>
export const kInstanceMods: InjectionKey<InstanceMods> = Symbol('instance-mods')

const noMods: ModFile[] = []
const MOD_NAME = /\.(jar|zip|litemod)(\.disabled)?$/i

/** The mods of the selected instance, and whether they get along. */
export function useInstanceMods(path: Ref<string>, runtime: Ref<RuntimeVersions>, java: Ref<JavaRecord | undefined>) {
  const { t } = useI18n()
  const { watch: watchMods } = useService(InstanceModsServiceKey)

  const { state, isValidating, error, revalidate } = useSharedState(async () => (path.value ? watchMods(path.value) : undefined), RawResourceState, {
    shallow: true,
  })

  const { updateMetadata, identify } = useMarketIdentities(path, state)

  // Records of instances are replaced when anything in them changes.
  const runtimeText = computed(() => JSON.stringify(runtime.value))
  const readMod = computed(() => createModFileReader(JSON.parse(runtimeText.value)))
  const allMods = computed(() => {
    const files = state.value?.files ?? []
    // Mods keep their settings in folders too, here and there. What players have put aside as "mod.jar.old" no game loads.
    const mods = files.map(readMod.value).filter((mod, index) => (files[index].isDirectory ? mod.modLoaders.length > 0 : MOD_NAME.test(mod.fileName)))
    // The files come as they were read, and a mod that is switched off or on would move to the end.
    return mods.sort((one, other) => compareNames(one.name, other.name))
  })

  const mods = shallowRef(noMods)
  const show = () => (mods.value = allMods.value)
  watch([state, readMod], show, { flush: 'sync' })
  // A single change shows at once. While many files change, the page would do little else than draw them.
  watchThrottled(allMods, show, { throttle: 500 })

  // Those that are read but not shown yet are no reason to say that there are none.
  const isKnown = useIsKnown(path, () => state.value && (mods.value.length || (allMods.value.length ? undefined : 0)), isValidating)
  const enabledMods = computed(() => mods.value.filter(({ enabled }) => enabled))
  const allowLoaders = computed(() => getAllowedLoaders(runtime.value, mods.value))
  const provideRuntime = computed(() => getProvidedRuntime(runtime.value, java.value?.version, enabledMods.value))

  /** By the ids of the enabled mods. Each is judged once it is asked for: there may be hundreds, and few are in sight. */
  const compatibility = computed(() => {
    const checks = createDictionary<DependencyCheck[]>()
    const [loaders, provided] = [allowLoaders.value, provideRuntime.value]
    if (loaders.length === 0) return checks
    for (const { modId, modLoaders, dependencies } of enabledMods.value) {
      // What a mod for another loader needs is that loader.
      const asked = loaders.some((loader) => modLoaders.includes(loader)) ? loaders : modLoaders
      const loader = asked.find((loader) => dependencies[loader])
      let known: DependencyCheck[] | undefined
      const get = () => (known ??= loader ? checkDependencies(dependencies[loader]!, provided) : [])
      Object.defineProperty(checks, modId, { get, enumerable: true, configurable: true })
    }
    return checks
  })

  /** The enabled mods that are there more than once, by their ids. */
  const conflicted = computed(() => {
    const groups = createDictionary<ModFile[]>()
    for (const mod of enabledMods.value) (groups[mod.modId] ??= []).push(mod)
    for (const [modId, { length }] of Object.entries(groups)) if (length < 2) delete groups[modId]
    return groups
  })

  /** By the ids of the mods, and by the names of their files. */
  const modsIconsMap = computed(() => {
    const icons = createDictionary<string>()
    for (const { modId, fileName, icon } of mods.value) icons[modId] = icons[fileName] = icon
    return icons
  })

  return {
    mods,
    enabledMods,
    allowLoaders,
    provideRuntime,
    compatibility,
    incompatible: computed(() => Object.values(compatibility.value).some((checks) => combineCompatibility(checks) === false)),
    conflicted,
    modsIconsMap,
    /** False until it is known what there is. */
    ready: isKnown,
    isValidating,
    revalidate,
    updateMetadata,
    identify,
    error: computed(() => {
      const count = Object.keys(conflicted.value).length
      return count ? t('mod.duplicatedDetected', { count }) : error.value
    }),
  }
}
