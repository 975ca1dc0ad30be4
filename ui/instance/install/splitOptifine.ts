import type { RuntimeVersions } from '#shared/instances/Instance'
import type { OptifineVersion } from '#shared/services/InstallService'
import { splitOptifineVersion } from '#shared/versions/loaderVersions'

/** The version of OptiFine without that of the game, which stands before it in some lists. */
export function formatOptifine({ minecraft, optifine = '' }: RuntimeVersions): string {
  return optifine.startsWith(minecraft) ? optifine.slice(minecraft.length).replace(/^[-_]/, '') : optifine
}

/** What the installer of OptiFine asks for. */
export const splitOptifine = (runtime: RuntimeVersions): OptifineVersion => ({
  mcversion: runtime.minecraft,
  ...splitOptifineVersion(formatOptifine(runtime)),
})
