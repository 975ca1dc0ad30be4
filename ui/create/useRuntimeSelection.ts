import { toValue, type MaybeRefOrGetter } from 'vue'
import type { RuntimeVersions } from '#shared/instances/Instance'
import type { VersionHeader } from '#shared/versions/VersionHeader'

interface RuntimeChoice {
  version: string
  runtime: RuntimeVersions
}

/** Loaders that cannot be combined with LabyMod, and most of them not with each other. */
const LOADERS = ['forge', 'neoForged', 'fabricLoader', 'quiltLoader', 'optifine'] as const
export type LoaderName = (typeof LOADERS)[number] | 'labyMod'

/** Applies the user's choices, and clears loaders that cannot be combined with the chosen one. An empty version means "none". */
export function useRuntimeSelection(data: RuntimeChoice, localVersions: MaybeRefOrGetter<readonly VersionHeader[]>) {
  const clear = (loaders: readonly LoaderName[]) => loaders.forEach((loader) => (data.runtime[loader] = ''))

  return {
    onSelectMinecraft(version: string) {
      data.version = ''
      // Many users close the list with a click on the version that is already selected.
      if (version !== data.runtime.minecraft) clear(LOADERS)
      data.runtime.minecraft = version
    },
    onSelectLoader(loader: LoaderName, version: string) {
      // A selected installed version may contain the old loader, and would take precedence over the new choice.
      if (version || data.runtime[loader]) data.version = ''
      if (version && version !== data.runtime[loader]) {
        // OptiFine can be added to Forge. A new version of Forge needs a new choice of OptiFine.
        clear(LOADERS.filter((other) => !(loader === 'optifine' && other === 'forge')))
      }
      data.runtime[loader] = version
    },
    /** @param id id of an installed version, or empty to use the chosen versions again */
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
