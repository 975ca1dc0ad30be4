import { useLocalStorage } from '@vueuse/core'
import { effectScope, type WatchOptions } from 'vue'
import type { Instance } from '#shared/instances/Instance'

interface ServerModChoices {
  /** Creation date of the instance, which tells it from an earlier one in the same folder. */
  creationDate: number
  /** Whether the user wants a mod on the server, by the id of the mod, as an upgrade renames its file. By file name if files share an id. */
  mods: Record<string, boolean>
}

/** Choices of mods for servers, by the path of the instance. */
type StoredChoices = Record<string, ServerModChoices>

export const useServerModChoices = (flush?: WatchOptions['flush']) => useLocalStorage<StoredChoices>('serverMods', {}, { writeDefaults: false, flush })

export function findServerModChoices(stored: StoredChoices, { path, creationDate }: Instance): ServerModChoices | undefined {
  const isOfInstance = (choices?: ServerModChoices) => choices?.creationDate === creationDate
  if (isOfInstance(stored[path])) return stored[path]
  // Find the choices by the creation date, as the user may have renamed the folder of the instance. The newest ones come last.
  return creationDate ? Object.values(stored).findLast(isOfInstance) : undefined
}

/** Makes the server of a duplicated instance use the same mods as that of the original. */
export function copyServerModChoices(original: Instance, { path, creationDate }: Instance) {
  const scope = effectScope()
  scope.run(() => {
    const stored = useServerModChoices('sync')
    const choices = findServerModChoices(stored.value, original)
    if (choices) stored.value = { ...stored.value, [path]: { ...choices, creationDate } }
  })
  scope.stop()
}
