import { AnyError } from '#shared/exceptions/AnyError'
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

export type MarketFile = InstanceFile & { icon?: string }

/**
 * Finds the requested files in a market. Throws if one is missing there: the file that it would replace has to stay.
 * @param folder folder of the instance for these files, or "" for none
 */
export async function resolveMarketFiles({ modrinth, curseforge }: MarketClients, request: MarketRequest, folder: string): Promise<MarketFile[]> {
  if (request.market === MarketType.Modrinth) {
    const choices = [request.version].flat()
    const versions = await modrinth.getProjectVersionsById(choices.map(({ versionId }) => versionId))
    return choices.map(({ versionId, filename, icon }) => {
      const version = versions.find(({ id }) => id === versionId)
      const file = version?.files.find((each) => each.filename === filename) ?? (version && getModrinthPrimaryFile(version))
      return version && file ? { ...getModrinthInstanceFile(version, file, folder), icon } : reportGone(versionId)
    })
  }
  // A further market fails the type check here, as it needs a branch of its own.
  request.market satisfies MarketType.CurseForge
  const choices = [request.file].flat()
  const files = await curseforge.getFiles(choices.map(({ fileId }) => fileId))
  return choices.map(({ fileId, icon }) => {
    const file = files.find(({ id }) => id === fileId)
    return file ? { ...getCurseforgeInstanceFile(file, folder), icon } : reportGone(fileId)
  })
}

function reportGone(id: string | number): never {
  throw new AnyError('MarketFileGoneError', `The market no longer has the version ${id}.`)
}
