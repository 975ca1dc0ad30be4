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

export function useInstanceMods(path: Ref<string>, runtime: Ref<RuntimeVersions>, java: Ref<JavaRecord | undefined>) {
  const { t } = useI18n()
  const { watch: watchMods } = useService(InstanceModsServiceKey)

  const { state, isValidating, error, revalidate } = useSharedState(async () => (path.value ? watchMods(path.value) : undefined), RawResourceState, {
    shallow: true,
  })

  const { updateMetadata, identify, awaitMarkets } = useMarketIdentities(path, state)

  // Any change of an instance replaces its record. As a text, equal versions stay equal, and the mods need not be read again.
  const runtimeText = computed(() => JSON.stringify(runtime.value))
  const readMod = computed(() => createModFileReader(JSON.parse(runtimeText.value)))
  const allMods = computed(() => {
    const files = state.value?.files ?? []
    // Some folders only contain settings of mods. Files with names such as "mod.jar.old" are ignored by the game.
    const mods = files.map(readMod.value).filter((mod, index) => (files[index].isDirectory ? mod.modLoaders.length > 0 : MOD_NAME.test(mod.fileName)))
    // The service returns files in the order of reading, in which a mod would move to the end when it is enabled or disabled.
    return mods.sort((one, other) => compareNames(one.name, other.name))
  })

  const mods = shallowRef(noMods)
  const show = () => (mods.value = allMods.value)
  watch([state, readMod], show, { flush: 'sync' })
  // A single change is shown at once. If many files change, rendering the page for each of them would block it.
  watchThrottled(allMods, show, { throttle: 500 })

  // Mods that have been read but are not shown yet must not count as "no mods".
  const isKnown = useIsKnown(path, () => state.value && (mods.value.length || (allMods.value.length ? undefined : 0)), isValidating)
  const enabledMods = computed(() => mods.value.filter(({ enabled }) => enabled))
  const allowLoaders = computed(() => getAllowedLoaders(runtime.value, mods.value))
  const provideRuntime = computed(() => getProvidedRuntime(runtime.value, java.value?.version, enabledMods.value))

  /** Checks of each enabled mod's requirements, by its id. Computed on first access, as few of perhaps hundreds of mods are visible. */
  const compatibility = computed(() => {
    const checks = createDictionary<DependencyCheck[]>()
    const [loaders, provided] = [allowLoaders.value, provideRuntime.value]
    if (loaders.length === 0) return checks
    for (const { modId, modLoaders, dependencies } of enabledMods.value) {
      // A mod for another loader is checked by its requirements for that loader, which is then reported as missing.
      const asked = loaders.some((loader) => modLoaders.includes(loader)) ? loaders : modLoaders
      const loader = asked.find((loader) => dependencies[loader])
      let known: DependencyCheck[] | undefined
      const get = () => (known ??= loader ? checkDependencies(dependencies[loader]!, provided) : [])
      Object.defineProperty(checks, modId, { get, enumerable: true, configurable: true })
    }
    return checks
  })

  /** Enabled mods that are installed more than once, by id. */
  const conflicted = computed(() => {
    const groups = createDictionary<ModFile[]>()
    for (const mod of enabledMods.value) (groups[mod.modId] ??= []).push(mod)
    for (const [modId, { length }] of Object.entries(groups)) if (length < 2) delete groups[modId]
    return groups
  })

  /** URLs of the mods' icons, both by the id of the mod and by the name of its file. */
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
    ready: isKnown,
    isValidating,
    revalidate,
    updateMetadata,
    identify,
    awaitMarkets,
    error: computed(() => {
      const count = Object.keys(conflicted.value).length
      return count ? t('mod.duplicatedDetected', { count }) : error.value
    }),
  }
}
