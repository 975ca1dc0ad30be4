import { join } from 'node:path'
import type { InstanceServerInfoServiceMethods } from '#shared/services/InstanceServerInfoService'
import { InstanceServerInfoServiceKey } from '#shared/services/keys'
import { getServerInfoKey } from '#shared/services/stateKeys'
import { ServerInfoState } from '#shared/state/ServerInfoState'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { requireString } from '../core/services/requireArgument.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { hardLinkFiles, isHardLinked, unHardLinkFiles } from '../files/links.ts'

export const SERVERS = 'servers.dat'

@ExposeServiceKey(InstanceServerInfoServiceKey)
export class InstanceServerInfoService extends AbstractService implements InstanceServerInfoServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
  ) {
    super(app)
  }

  async isLinked(instancePath: string) {
    requireString(instancePath)
    return isHardLinked(this.getPath(SERVERS), join(instancePath, SERVERS))
  }

  async link(instancePath: string) {
    requireString(instancePath)
    await hardLinkFiles(this.getPath(SERVERS), join(instancePath, SERVERS))
  }

  async unlink(instancePath: string) {
    requireString(instancePath)
    await unHardLinkFiles(this.getPath(SERVERS), join(instancePath, SERVERS))
  }

  /** Pages ask the state of single servers; the list itself only the game reads. */
  async watch(instancePath: string) {
    requireString(instancePath)
    return this.states.registerOrGet<ServerInfoState>(getServerInfoKey(instancePath), async () => [new ServerInfoState()])
  }
}
