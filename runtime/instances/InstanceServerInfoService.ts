import { readFile, stat, utimes } from 'node:fs/promises'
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
import { hardLinkFiles, isHardLinked, restoreHardLink, unHardLinkFiles } from '../files/links.ts'
import { replaceContent } from '../files/replaceContent.ts'
import { replaceFile } from '../files/replaceFile.ts'
import { tryReadJson } from '../files/tryReadJson.ts'
import { joinServerLists } from '../formats/nbt/joinServerLists.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'

const SERVERS = 'servers.dat'

@ExposeServiceKey(InstanceServerInfoServiceKey)
export class InstanceServerInfoService extends AbstractService implements InstanceServerInfoServiceMethods {
  /** The instances that share the list while they are played. Games outlive the launcher, so it is a file. */
  readonly #sharingFile = this.getAppDataPath('shared-servers.json')

  // These two are for the main process. They are properties, so that pages cannot call them.
  /** The game puts a new file in the place of its list whenever the player changes it, and shares nothing from then on. */
  readonly beginGame = async (instancePath: string) => this.#remember(instancePath, await this.isLinked(instancePath))
  /** Lets the instance share what the game has left, unless the player has changed their mind meanwhile. */
  readonly endGame = async (instancePath: string, startTime: number) => {
    if (!(await this.#isRemembered(instancePath))) return
    const restore = () => restoreHardLink(this.getPath(SERVERS), join(instancePath, SERVERS), (own) => this.#addNewer(own, startTime))
    // Several games may end at once.
    await this.mutex.of('shared-servers').runExclusive(restore)
  }

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
  ) {
    super(app)
  }

  async isLinked(instancePath: string) {
    requireString(instancePath)
    if (await isHardLinked(this.getPath(SERVERS), join(instancePath, SERVERS))) return true
    const launchService = await this.app.registry.getIfPresent(LaunchService)
    return !!(await launchService?.isParked(instancePath)) && this.#isRemembered(instancePath)
  }

  async link(instancePath: string) {
    requireString(instancePath)
    const [shared, own] = [this.getPath(SERVERS), join(instancePath, SERVERS)]
    await this.mutex.of('shared-servers').runExclusive(async () => {
      const all = await joinFiles(shared, own)
      if (all) await replaceContent(shared, all)
      await hardLinkFiles(shared, own)
    })
    // A game that runs already has read its own list, and knows nothing of this one.
    await utimes(shared, new Date(), new Date())
    await this.#remember(instancePath, true)
  }

  async unlink(instancePath: string) {
    requireString(instancePath)
    await this.#remember(instancePath, false)
    await unHardLinkFiles(this.getPath(SERVERS), join(instancePath, SERVERS))
  }

  /** Pages ask the state of single servers; the list itself only the game reads. */
  async watch(instancePath: string) {
    requireString(instancePath)
    return this.states.registerOrGet<ServerInfoState>(getServerInfoKey(instancePath), async () => [new ServerInfoState()])
  }

  /** The game does not know what others have brought since it started. */
  async #addNewer(own: Buffer, startTime: number): Promise<Buffer> {
    const shared = this.getPath(SERVERS)
    try {
      return (await stat(shared)).mtimeMs > startTime ? joinServerLists(own, await readFile(shared)) : own
    } catch {
      // There is none, or one of the two cannot be read.
      return own
    }
  }

  async #isRemembered(instancePath: string) {
    return (await this.#readSharing()).includes(instancePath)
  }

  async #remember(instancePath: string, isShared: boolean) {
    await this.mutex.of('shared-servers').runExclusive(async () => {
      const sharing = await this.#readSharing()
      if (sharing.includes(instancePath) === isShared) return
      const others = sharing.filter((path) => path !== instancePath)
      await replaceFile(this.#sharingFile, JSON.stringify(isShared ? [...others, instancePath] : others))
    })
  }

  async #readSharing(): Promise<string[]> {
    return (await tryReadJson(this.#sharingFile)) ?? []
  }
}

/** The servers of both lists; nothing when there is only one, or one cannot be read. */
async function joinFiles(shared: string, own: string): Promise<Buffer | undefined> {
  try {
    return joinServerLists(await readFile(shared), await readFile(own))
  } catch {
    return undefined
  }
}
