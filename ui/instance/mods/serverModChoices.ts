import { useLocalStorage } from '@vueuse/core'
import { effectScope, type WatchOptions } from 'vue'
import type { Instance } from '#shared/instances/Instance'

/** What the player has decided about the mods of a game's server. */
interface ServerModChoices {
  /** Tells the instance from an earlier one in the same folder. */
  creationDate: number
  /** Whether the server gets a mod, by the ids of the mods: after an upgrade, its file has another name. */
  mods: Record<string, boolean>
}

/** By the paths of the instances. */
type StoredChoices = Record<string, ServerModChoices>

export const useServerModChoices = (flush?: WatchOptions['flush']) => useLocalStorage<StoredChoices>('serverMods', {}, { writeDefaults: false, flush })

export function findServerModChoices(stored: StoredChoices, { path, creationDate }: Instance): ServerModChoices | undefined {
  const isOfInstance = (choices?: ServerModChoices) => choices?.creationDate === creationDate
  if (isOfInstance(stored[path])) return stored[path]
  // Players give the folders of their games other names. The last one was stored last.
  return creationDate ? Object.values(stored).findLast(isOfInstance) : undefined
}

/** The server of a copied instance leaves out the same mods. */
export function copyServerModChoices(original: Instance, { path, creationDate }: Instance) {
  const scope = effectScope()
  scope.run(() => {
    const stored = useServerModChoices('sync')
    const choices = findServerModChoices(stored.value, original)
    if (choices) stored.value = { ...stored.value, [path]: { ...choices, creationDate } }
  })
  scope.stop()
}
