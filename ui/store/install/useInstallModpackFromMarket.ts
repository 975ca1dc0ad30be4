import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import type { MarketRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import { ModpackServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { useNewGame } from './useNewGame.ts'

export type StoreModpackRequest = { icon?: string } & (
  | { market: MarketType.CurseForge; modId: number; fileId: number }
  | { market: MarketType.Modrinth; projectId: string; versionId: string }
)

export function toMarketRequest(request: StoreModpackRequest): MarketRequest {
  const { icon } = request
  return request.market === MarketType.CurseForge
    ? { market: request.market, file: { fileId: request.fileId, icon } }
    : { market: request.market, version: { versionId: request.versionId, icon } }
}

const toUpstream = (request: StoreModpackRequest): InstanceUpstream =>
  request.market === MarketType.CurseForge
    ? { type: 'curseforge-modpack', modId: request.modId, fileId: request.fileId }
    : { type: 'modrinth-modpack', projectId: request.projectId, versionId: request.versionId }

/** Makes a game of a modpack of Modrinth or CurseForge. Its files and the game itself are installed once it is there. */
export function useInstallModpackFromMarket() {
  const { importModpack, installModapckFromMarket } = useService(ModpackServiceKey)
  const enter = useNewGame()

  return async function install(request: StoreModpackRequest) {
    const [file] = await installModapckFromMarket(toMarketRequest(request))
    const { instancePath, runtime, version } = await importModpack(file!, request.icon, toUpstream(request))
    await enter(instancePath, runtime, version)
  }
}
