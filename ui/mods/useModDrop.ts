import { until } from '@vueuse/core'
import { InstanceModsServiceKey } from '#shared/services/keys'
import { useContentDrop } from '../content/useContentDrop.ts'
import type { ModFile } from '../instance/mods/ModFile.ts'
import { kInstanceMods } from '../instance/mods/useInstanceMods.ts'
import { isRuntimeWithoutLoader } from '../market/loaders.ts'
import { injection } from '../shell/models/injection.ts'
import { kInstance } from '../shell/models/useInstance.ts'
import { useService } from '../shell/services/useService.ts'

/** Timeout, in ms, for dropped mods to appear in the list: reading the metadata of large ones takes a while. */
const READ = 10_000

/**
 * Installs mods that are dropped on the window.
 * @param lacksLoader asks for a mod loader when the instance has none, as the game would ignore the mods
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
