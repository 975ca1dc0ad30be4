import type { RuntimeVersions } from '#shared/instances/Instance'
import type { OptifineVersion } from '#shared/services/InstallService'
import { splitOptifineVersion } from '#shared/versions/loaderVersions'

/** Returns the version of OptiFine without that of the game, which some lists put in front. */
export function formatOptifine({ minecraft, optifine = '' }: RuntimeVersions): string {
  return optifine.startsWith(minecraft) ? optifine.slice(minecraft.length).replace(/^[-_]/, '') : optifine
}

export const splitOptifine = (runtime: RuntimeVersions): OptifineVersion => ({
  mcversion: runtime.minecraft,
  ...splitOptifineVersion(formatOptifine(runtime)),
})
