import { computed, type Ref } from 'vue'
import type { Instance } from '#shared/instances/Instance'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { findServerModChoices, useServerModChoices } from '../instance/mods/serverModChoices.ts'
import type { ModSide } from '../mods/getModSide.ts'
import { basename } from '../shell/util/basename.ts'

/**
 * Which mods the server of an instance gets: all but those for clients only, whatever has come since its last start. It may
 * run the player's own world, out of which the blocks of a missing mod would go for good. Only what the player has decided
 * about a mod is remembered.
 */
export function useServerMods(instance: Ref<Instance>, mods: Ref<ModFile[]>, getSide: (mod: ModFile) => ModSide) {
  const stored = useServerModChoices()
  const choices = computed({
    get: () => new Map(Object.entries(findServerModChoices(stored.value, instance.value)?.mods ?? {})),
    set(changed) {
      const { path, creationDate } = instance.value
      stored.value = { ...stored.value, [path]: { creationDate, mods: Object.fromEntries(changed) } }
    },
  })
  /** Of several files of one mod, the player decides about each. */
  const getKey = ({ modId, path }: ModFile) => (mods.value.some((other) => other.modId === modId && other.path !== path) ? basename(path) : modId)
  const isSelected = (mod: ModFile) => choices.value.get(getKey(mod)) ?? choices.value.get(mod.modId) ?? getSide(mod) !== 'CLIENT'

  /** Their paths. */
  const selected = computed({
    get: () => mods.value.filter(isSelected).map(({ path }) => path),
    set(paths) {
      const changed = mods.value.filter((mod) => isSelected(mod) !== paths.includes(mod.path))
      choices.value = new Map([...choices.value, ...changed.map((mod) => [getKey(mod), !isSelected(mod)] as const)])
    },
  })

  function select(choice: 'all' | 'fit' | 'none') {
    choices.value = new Map(choice === 'fit' ? [] : mods.value.map((mod) => [getKey(mod), choice === 'all']))
  }
  return { selected, select }
}
