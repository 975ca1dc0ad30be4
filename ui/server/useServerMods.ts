import { computed, type Ref } from 'vue'
import type { Instance } from '#shared/instances/Instance'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { findServerModChoices, useServerModChoices } from '../instance/mods/serverModChoices.ts'
import type { ModSide } from '../mods/getModSide.ts'
import { basename } from '../shell/util/basename.ts'

/**
 * Selects the mods that the server of an instance gets: all except those for clients only, including new ones. The server may run the
 * player's own world, from which the blocks of a missing mod would be deleted permanently. Only the user's own decisions are stored.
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
  /** Returns the key under which the user's decision about a mod is stored: its id, or the name of its file if several files have that id. */
  const getKey = ({ modId, path }: ModFile) => (mods.value.some((other) => other.modId === modId && other.path !== path) ? basename(path) : modId)
  const isSelected = (mod: ModFile) => choices.value.get(getKey(mod)) ?? choices.value.get(mod.modId) ?? getSide(mod) !== 'CLIENT'

  /** Paths of the mods that the server gets. */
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
