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
export const useServerModChoices = (flush?: WatchOptions['flush']) =>
  useLocalStorage<Record<string, ServerModChoices>>('serverMods', {}, { writeDefaults: false, flush })

/** The server of a copied instance leaves out the same mods. */
export function copyServerModChoices(from: string, { path, creationDate }: Instance) {
  const scope = effectScope()
  scope.run(() => {
    const stored = useServerModChoices('sync')
    const choices = stored.value[from]
    if (choices) stored.value = { ...stored.value, [path]: { ...choices, creationDate } }
  })
  scope.stop()
}
