/*
 * Joins the resource pack files of an instance with the names in the game's options, and edits
 * those names. Files come from a watched state, names from `gameOptions`, and both meet in `files`
 * and `enabled`. Each change builds a complete new order, topmost first, and hands it to `write`,
 * which saves it reversed. Meanwhile `written` stands in for the options, so the lists and the
 * next change already follow the new order.
 */
import { computed, shallowRef, watch, type InjectionKey, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { RuntimeVersions } from '#shared/instances/Instance'
import { InstanceOptionsServiceKey, InstanceResourcePacksServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { useSharedState } from '../../shell/services/useSharedState.ts'
import { SEPARATOR } from '../../shell/util/basename.ts'
import { compareNames } from '../../shell/util/compareNames.ts'
import type { InstanceOptions } from '../useInstanceOptions.ts'
import { RawResourceState } from './RawResourceState.ts'
import { useIsKnown } from './useIsKnown.ts'
import { getResourcePackFileFromResource } from './ResourcePackFile.ts'
import { listEnabledPacks, toOption, type PackReference } from './resourcePackOrder.ts'

type InstanceResourcePacks = ReturnType<typeof useInstanceResourcePacks>
export const kInstanceResourcePacks: InjectionKey<InstanceResourcePacks> = Symbol('InstanceResourcePacks')

export function useInstanceResourcePacks(path: Ref<string>, runtime: Ref<RuntimeVersions>, { gameOptions }: Pick<InstanceOptions, 'gameOptions'>) {
  const { t } = useI18n()
  const service = useService(InstanceResourcePacksServiceKey)
  const { editGameSetting } = useService(InstanceOptionsServiceKey)
  const { state, isValidating, error } = useSharedState(async () => (path.value ? service.watch(path.value) : undefined), RawResourceState, { shallow: true })

  const isKnown = useIsKnown(path, () => state.value?.files.length, isValidating)

  // Resource packs that are being saved in the game's options. They apply at once, and the next change is based on them.
  const written = shallowRef<string[]>()
  // A count, not a flag, because a second change can start before the first is saved. The end of
  // the first must not let the watcher drop the order of the second.
  let writes = 0
  // While a write runs, a change of the options may still come from an earlier write, so `written`
  // stays. It never carries over to another instance.
  watch([() => gameOptions.value?.resourcePacks, path], ([, path], [, pathBefore]) => {
    if (!writes || path !== pathBefore) written.value = undefined
  })
  /** Names of the enabled resource packs, topmost first. The game's options have the opposite order. */
  const options = computed(() => (written.value ?? gameOptions.value?.resourcePacks ?? []).toReversed())

  const files = computed(() => {
    const enabled = new Set(options.value)
    const packs = state.value?.files.map((file) => getResourcePackFileFromResource(file, enabled)) ?? []
    return packs.sort((one, other) => compareNames(one.name, other.name))
  })
  const folder = computed(() => path.value + SEPARATOR + 'resourcepacks')
  // Packs without a readable file are in this list too, so writing it back keeps their names in
  // the options.
  const enabled = computed(() => listEnabledPacks(options.value, files.value, folder.value, t('resourcepack.defaultDescription')))

  async function write(packs: PackReference[]) {
    // With A above B, [A, B] is saved as [B, A]. For Minecraft 1.12.2, "file/a.zip" is saved as
    // "a.zip".
    const resourcePacks = packs.map((pack) => toOption(pack, runtime.value.minecraft)).toReversed()
    written.value = resourcePacks
    writes++
    try {
      await editGameSetting({ instancePath: path.value, resourcePacks })
    } catch (failure) {
      written.value = undefined
      throw failure
    } finally {
      writes--
    }
  }
  // Enabling a pack that is enabled already moves it to the top, as its old entry is left out
  // here.
  const getOthers = (packs: PackReference[]) => enabled.value.filter(({ id }) => !packs.some((pack) => pack.id === id))

  return {
    files,
    /** Enabled resource packs, topmost first: each one covers those after it. */
    enabled,
    disabled: computed(() => files.value.filter((file) => !file.enabled)),
    enabledSet: computed(() => new Set(enabled.value.map(({ id }) => id))),
    ready: computed(() => isKnown.value && !!gameOptions.value),
    refreshing: isValidating,
    error,

    /** Moves an enabled resource pack to the position of another. */
    insert(from: number, to: number) {
      const order = [...enabled.value]
      // The inner `splice` runs first, so `to` is a position in the list without the moved pack:
      // from 0 to 2, [a, b, c] becomes [b, c, a].
      order.splice(to, 0, ...order.splice(from, 1))
      return write(order)
    },
    /** Enables resource packs and puts them above all others. */
    enable: (packs: PackReference[]) => write([...packs, ...getOthers(packs)]),
    disable: (packs: PackReference[]) => write(getOthers(packs)),
  }
}
