import { toValue, type MaybeRefOrGetter } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { VersionHeader } from '#shared/versions/VersionHeader'

/** What is chosen: versions of the game and its loaders, or an installed version that has them all. */
interface RuntimeChoice {
  version: string
  runtime: RuntimeVersions
}

/** Those that LabyMod cannot run beside, and most of them not beside each other. */
const LOADERS = ['forge', 'neoForged', 'fabricLoader', 'quiltLoader', 'optifine'] as const
export type LoaderName = (typeof LOADERS)[number] | 'labyMod'

/** Takes what the version pickers say, and drops what cannot run together with it. An empty version stands for none. */
export function useRuntimeSelection(data: RuntimeChoice, localVersions: MaybeRefOrGetter<readonly VersionHeader[]>) {
  const clear = (loaders: readonly LoaderName[]) => loaders.forEach((loader) => (data.runtime[loader] = ''))

  return {
    onSelectMinecraft(version: string) {
      data.version = ''
      // Many close the list by a click on what is chosen already.
      if (version !== data.runtime.minecraft) clear(LOADERS)
      data.runtime.minecraft = version
    },
    onSelectLoader(loader: LoaderName, version: string) {
      // An installed version that has the loader would bring it back.
      if (version || data.runtime[loader]) data.version = ''
      if (version && version !== data.runtime[loader]) {
        // OptiFine is put on top of Forge, so it can be added to it. A new Forge needs a new choice of OptiFine.
        clear(LOADERS.filter((other) => !(loader === 'optifine' && other === 'forge')))
      }
      data.runtime[loader] = version
    },
    /** @param id of an installed version, or nothing to go by the runtime again */
    onSelectLocalVersion(id: string) {
      data.version = id
      if (!id) return
      const header = toValue(localVersions).find((version) => version.id === id)
      if (!header) throw Object.assign(new Error(`Cannot find version ${id}`), { name: 'SelectLocalVersionError' })
      const { minecraft, forge, liteloader, neoForged, optifine, labyMod, fabric: fabricLoader, quilt: quiltLoader } = header
      Object.assign(data.runtime, { minecraft, forge, liteloader, neoForged, optifine, labyMod, fabricLoader, quiltLoader })
    },
  }
}
