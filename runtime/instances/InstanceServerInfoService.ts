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
  /** Paths of the instances that share the list of servers. Stored in a file, as games continue when the launcher ends. */
  readonly #sharingFile = this.getAppDataPath('shared-servers.json')

  // `beginGame` and `endGame` are properties, so that pages cannot call them.
  /** Stores whether the instance shares the list: the game replaces the file when the player edits a server, which ends the sharing. */
  readonly beginGame = async (instancePath: string) => this.#remember(instancePath, await this.isLinked(instancePath))
  /** Shares the list again, including the game's changes, unless the user has ended the sharing during the game. */
  readonly endGame = async (instancePath: string, startTime: number) => {
    if (!(await this.#isRemembered(instancePath))) return
    const restore = () => restoreHardLink(this.getPath(SERVERS), join(instancePath, SERVERS), (own) => this.#addNewer(own, startTime))
    // Several games may end at the same time, and would overwrite each other's changes to the shared list.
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
    // A running game does not know the shared servers. The new time tells `endGame` to add them to the game's list.
    await utimes(shared, new Date(), new Date())
    await this.#remember(instancePath, true)
  }

  async unlink(instancePath: string) {
    requireString(instancePath)
    await this.#remember(instancePath, false)
    await unHardLinkFiles(this.getPath(SERVERS), join(instancePath, SERVERS))
  }

  /** The list of servers is not watched: pages show the status of single servers, and only the game reads the list. */
  async watch(instancePath: string) {
    requireString(instancePath)
    return this.states.registerOrGet<ServerInfoState>(getServerInfoKey(instancePath), async () => [new ServerInfoState()])
  }

  /** Adds the servers that the shared list has got since this game started, as the game does not know them. */
  async #addNewer(own: Buffer, startTime: number): Promise<Buffer> {
    const shared = this.getPath(SERVERS)
    try {
      return (await stat(shared)).mtimeMs > startTime ? joinServerLists(own, await readFile(shared)) : own
    } catch {
      // There is no shared list, or one of the two lists is damaged.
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

/** Joins two lists of servers. Undefined if one of them is missing or damaged. */
async function joinFiles(shared: string, own: string): Promise<Buffer | undefined> {
  try {
    return joinServerLists(await readFile(shared), await readFile(own))
  } catch {
    return undefined
  }
}
