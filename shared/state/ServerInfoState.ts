import type { ServerInfo, ServerInfoWithStatus } from '../servers/ServerInfo.ts'
import { UNKNOWN_STATUS } from '../servers/ServerStatus.ts'

export class ServerInfoState {
  static readonly stateName = 'ServerInfoState'
  static readonly mutations = ['instanceServerInfos'] as const

  serverInfos: ServerInfoWithStatus[] = []

  instanceServerInfos(infos: ServerInfo[]) {
    this.serverInfos = infos.map(({ acceptTextures, icon, ip, name }) => ({
      status: UNKNOWN_STATUS,
      acceptTextures,
      icon,
      ip,
      name,
    }))
  }
}
