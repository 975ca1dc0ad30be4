import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { getCurseforgeInstanceFile, getModrinthInstanceFile, getModrinthPrimaryFile } from '#shared/market/marketFiles'
import type { MarketRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import type { ModrinthV2Client } from '#shared/market/ModrinthV2Client'

export interface MarketClients {
  modrinth: ModrinthV2Client
  curseforge: CurseforgeV1Client
}

/** A file of a market that is to be installed. */
export type MarketFile = InstanceFile & { icon?: string }

/**
 * What the markets know of the files that a user picked. Those that they don't know are left out.
 * @param folder the folder of the instance that the files belong into; empty for none
 */
export async function resolveMarketFiles({ modrinth, curseforge }: MarketClients, request: MarketRequest, folder: string): Promise<MarketFile[]> {
  if (request.market === MarketType.Modrinth) {
    const choices = [request.version].flat()
    const versions = await modrinth.getProjectVersionsById(choices.map(({ versionId }) => versionId))
    return versions.flatMap((version) => {
      const choice = choices.find(({ versionId }) => versionId === version.id)
      const file = version.files.find(({ filename }) => filename === choice?.filename) ?? getModrinthPrimaryFile(version)
      return file ? [{ ...getModrinthInstanceFile(version, file, folder), icon: choice?.icon }] : []
    })
  }
  const choices = [request.file].flat()
  const files = await curseforge.getFiles(choices.map(({ fileId }) => fileId))
  return files.map((file) => ({ ...getCurseforgeInstanceFile(file, folder), icon: choices.find(({ fileId }) => fileId === file.id)?.icon }))
}
