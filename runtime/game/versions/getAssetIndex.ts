import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from './MinecraftFolder.ts'

/** The list of a version's assets. It is kept by its digest, since different lists share a name. */
export function getAssetIndex(folder: MinecraftFolder, { assetIndex, assets }: Pick<ResolvedVersion, 'assetIndex' | 'assets'>): string {
  return folder.getAssetsIndex(assetIndex?.sha1 || assets)
}
