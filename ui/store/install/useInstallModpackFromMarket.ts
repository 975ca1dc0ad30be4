import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import type { MarketRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import { ModpackServiceKey } from '#shared/services/keys'
import type { InstanceChange } from '../../shell/dialogs/DialogParameters.ts'
import { useService } from '../../shell/services/useService.ts'
import { keepWindowFor } from '../../shell/tasks/keepWindowFor.ts'
import { useNewGame } from './useNewGame.ts'

type StoreModpackRequest = { icon?: string } & (
  { market: MarketType.CurseForge; modId: number; fileId: number } | { market: MarketType.Modrinth; projectId: string; versionId: string }
)

function toMarketRequest(request: StoreModpackRequest): MarketRequest {
  const { icon } = request
  return request.market === MarketType.CurseForge
    ? { market: request.market, file: { fileId: request.fileId, icon } }
    : { market: request.market, version: { versionId: request.versionId, icon } }
}

const toUpstream = (request: StoreModpackRequest): InstanceUpstream =>
  request.market === MarketType.CurseForge
    ? { type: 'curseforge-modpack', modId: request.modId, fileId: request.fileId }
    : { type: 'modrinth-modpack', projectId: request.projectId, versionId: request.versionId }

export function useInstallModpackFromMarket() {
  const { importModpack, installModapckFromMarket } = useService(ModpackServiceKey)
  const enter = useNewGame()

  /** Creates an instance from a modpack. The modpack's files and the game are installed afterwards. */
  const install = (request: StoreModpackRequest) => keepWindowFor(makeGame(request))
  async function makeGame(request: StoreModpackRequest) {
    const [file] = await installModapckFromMarket(toMarketRequest(request))
    const { instancePath, runtime, version } = await importModpack(file!, request.icon, toUpstream(request))
    await enter(instancePath, runtime, version)
  }

  /** Downloads another version of the modpack for an existing instance. */
  async function fetchUpdate(request: StoreModpackRequest, instancePath: string): Promise<InstanceChange> {
    const [modpack] = await installModapckFromMarket(toMarketRequest(request))
    return { type: 'upstream', instancePath, modpack: modpack!, upstream: toUpstream(request) }
  }
  return { install, fetchUpdate }
}
