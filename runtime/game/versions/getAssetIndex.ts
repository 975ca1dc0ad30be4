import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from './MinecraftFolder.ts'

/** Path of a version's asset index. It is stored under its digest, as different indexes may have the same id. */
export function getAssetIndex(folder: MinecraftFolder, { assetIndex, assets }: Pick<ResolvedVersion, 'assetIndex' | 'assets'>): string {
  return folder.getAssetsIndex(assetIndex?.sha1 || assets)
}
