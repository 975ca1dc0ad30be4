import { until } from '@vueuse/core'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { useContentDrop } from '../content/useContentDrop.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { kInstanceMods } from '../instance/mods/useInstanceMods.ts'
import { isRuntimeWithoutLoader } from '../market/loaders.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Long enough to read what a large mod says of itself, in milliseconds. */
const READ = 10_000

/**
 * Takes mods that are dropped on the window.
 *
 * @param lacksLoader asks for a mod loader where the instance has none. Without one, the game would pass over the mods.
 */
export function useModDrop(lacksLoader: (mod: ModFile) => Promise<true | undefined>) {
  const { runtime } = injection(kInstance)
  const { mods } = injection(kInstanceMods)
  return useContentDrop(useService(InstanceModsServiceKey), async (installed) => {
    if (!isRuntimeWithoutLoader(runtime.value)) return
    const findAdded = () => mods.value.filter(({ path }) => installed.includes(path))
    await until(() => findAdded().length).toBe(installed.length, { timeout: READ })
    for (const mod of findAdded()) if (await lacksLoader(mod)) return
  })
}
