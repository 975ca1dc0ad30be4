import { once } from 'node:events'
import { lstat, mkdir, rm, rmdir, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path'
import pLimit from 'p-limit'
import { AnyError } from '#shared/exceptions/AnyError'
import { ImportSaveException } from '#shared/exceptions/Exception'
import { MarketType } from '#shared/market/MarketType'
import type {
  CloneSaveOptions,
  ExportSaveOptions,
  ImportSaveOptions,
  InstanceSavesServiceMethods,
} from '#shared/services/InstanceSavesService'
import { InstanceSavesServiceKey } from '#shared/services/keys'
import type { GameExit } from '#shared/services/LaunchService'
import { getInstanceSaveKey } from '#shared/services/stateKeys'
import { Saves } from '#shared/state/Saves'
import { toGameFileName } from '#shared/util/fileNames'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { requireObject, requireString } from '../../core/services/requireArgument.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { copyPassively } from '../../files/copyPassively.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { getLinkTarget, isLinkTo, isWithoutLinks, linkDirectory, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { repointLinks } from '../../files/move.ts'
import { handleOnlyNotFound, isDirectory, missing, readdirIfPresent } from '../../files/presence.ts'
import { isInside } from '../../files/resolveInside.ts'
import { LaunchService } from '../../game/launch/LaunchService.ts'
import { LockKey } from '../../game/versions/LockKey.ts'
import { kMarketProvider } from '../../market/MarketProvider.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { InstanceService } from '../InstanceService.ts'
import { watchFiles } from '../watchFiles.ts'
import { packSave, refuseOtherEdition, unpackSave } from './archives.ts'
import { deleteOldArchives } from './deleteOldArchives.ts'
import { findRealPath, PlayedWorlds } from './PlayedWorlds.ts'
import { CURSEFORGE_MARKER, getInstanceSaveHeader, readInstanceSaveMetadata } from './readSave.ts'
import { SaveFolder, SESSION_LOCK } from './SaveFolder.ts'
import { findServerWorld, getServerWorld, moveWorlds, replaceServerWorld } from './serverWorld.ts'

const PARALLEL_READS = 8

const getSaves = (instancePath: string) => new SaveFolder(join(instancePath, 'saves'))

@ExposeServiceKey(InstanceSavesServiceKey)
export class InstanceSavesService extends AbstractService implements InstanceSavesServiceMethods {
  readonly #shared: SaveFolder

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(InstanceService) private readonly instances: InstanceService,
    @Inject(LaunchService) private readonly launch: LaunchService,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
    @Inject(PlayedWorlds) private readonly played: PlayedWorlds,
    @Inject(kGameDataPath) getPath: PathResolver,
  ) {
    super(app, () => this.#start(getPath('shared-saves')))
    this.#shared = new SaveFolder(getPath('saves'))
  }

  async getInstanceSaves(instancePath: string) {
    requireString(instancePath)
    const paths = await getSaves(instancePath).list()
    return Promise.all(paths.map((path) => getInstanceSaveHeader(path, basename(instancePath))))
  }

  async getSharedSaves() {
    const paths = await this.#shared.list()
    const saves = await Promise.all(paths.map((path) => readInstanceSaveMetadata(path).catch(() => undefined)))
    return saves.filter((save) => save !== undefined)
  }

  async watch(instancePath: string) {
    requireString(instancePath)
    const lock = this.mutex.of(LockKey.instance(instancePath))
    return this.states.registerOrGet<Saves>(getInstanceSaveKey(instancePath), async ({ defineAsyncOperation }) => {
      const state = new Saves()
      /** What a running game has written. It writes every few minutes, and nobody looks meanwhile. */
      const parked = new Set<string>()
      const waiting = new Set<string>()
      const readWaiting = async () => {
        const limit = pLimit(PARALLEL_READS)
        const paths = [...waiting]
        waiting.clear()
        await limit.map(paths, async (path) => {
          try {
            state.instanceSaveUpdate(await readInstanceSaveMetadata(path, basename(instancePath)))
          } catch (error) {
            this.warn(`Parse save in ${path} failed. Skip it.`, error)
          }
        })
      }
      const readChanged = defineAsyncOperation(() => lock.runExclusive(readWaiting))
      /** All that is to be read by the time the folder is free is read together: some players have hundreds of worlds. */
      const read = async (path: string) => {
        waiting.add(path)
        if (waiting.size === 1) await readChanged()
      }
      let isListed = false
      const onChange = async (file: string, isThere: boolean) => {
        const path = join(instancePath, dirname(file))
        const isKnown = state.saves.some((save) => save.path === path)
        if (!isThere) await lock.runExclusive(() => state.instanceSaveRemove(path)).catch(() => {})
        else if (!isListed) waiting.add(path)
        else if (isKnown && (await this.launch.isParked(instancePath))) parked.add(path)
        else await read(path)
      }
      const onExit = ({ gameDirectory }: GameExit) => {
        if (gameDirectory !== instancePath) return
        for (const path of parked) void read(path)
        parked.clear()
      }

      // What the system does not let go must not keep the worlds from the player.
      await getSaves(instancePath).clean().catch(this.error)
      const watcher = watchFiles(instancePath, ['saves/*/level.dat'], onChange, this.error)
      this.launch.on('minecraft-exit', onExit)
      await once(watcher, 'ready').catch(() => {})
      isListed = true
      // Nobody is to see a list that still grows. Nor to wait for an installation: what it writes is told, and read after its end.
      await readWaiting()
      const stop = () => {
        this.launch.off('minecraft-exit', onExit)
        return watcher.close()
      }
      return [state, stop]
    })
  }

  async cloneSave({ srcInstancePath, destInstancePath, saveName, newSaveName = saveName }: CloneSaveOptions) {
    const source = getSaves(srcInstancePath).getPath(saveName)
    if (await missing(source)) throw new AnyError('CloneSaveSaveNotFoundError', `Cannot find save ${saveName}`, {}, { saveName })
    const destinations = [destInstancePath].flat()
    const { all } = await this.instances.getSharedInstancesState()
    for (const instancePath of destinations) {
      if (all[instancePath]) continue
      throw new AnyError('CloneSaveInstanceNotFoundError', `Cannot find managed instance ${instancePath}`, {}, { instancePath })
    }
    for (const path of destinations) await getSaves(path).add(toGameFileName(newSaveName, '!'), (copy) => copySave(source, copy))
  }

  async importSave({ instancePath, path, saveName = basename(path), curseforge }: ImportSaveOptions) {
    await this.#assertManaged(instancePath)
    const saves = getSaves(instancePath)
    const isFolder = await isDirectory(path)
    if (isFolder && (await missing(join(path, 'level.dat')))) {
      throw new ImportSaveException({ type: 'instanceImportIllegalSave', path })
    }
    if (isFolder && isInside(this.#shared.path, path)) {
      if (await this.isSaveLinked(instancePath)) return path
      return saves.link(path).catch(async (error) => {
        if (!isWithoutLinks(error)) throw error
        await this.played.assertNotPlayed([path])
        return saves.bring(path)
      })
    }
    const name = isFolder ? saveName : basename(saveName, extname(path))
    return saves.add(toGameFileName(name, '!'), async (save) => {
      await (isFolder ? copySave(path, save) : unpackSave(path, save))
      await refuseOtherEdition(save)
      if (curseforge) await writeFile(join(save, CURSEFORGE_MARKER), JSON.stringify(curseforge))
    })
  }

  async exportSave(options: ExportSaveOptions) {
    requireObject(options)
    const { instancePath, saveName, zip = true, destination } = options
    requireString(saveName)
    requireString(destination)
    await this.#assertManaged(instancePath)
    const save = isAbsolute(saveName) ? saveName : getSaves(instancePath).getPath(saveName)
    this.log(`Export save from ${instancePath}:${saveName} to ${destination}.`)
    await replaceBy(destination, (beside) => (zip ? packSave(save, beside) : copySave(save, beside)))
  }

  async findSharers({ instancePath, path }: { instancePath: string; path: string }) {
    requireString(path)
    const world = await findRealPath(path)
    const { instances } = await this.instances.getSharedInstancesState()
    const others = instances.filter((instance) => instance.path !== instancePath)
    const found = await pLimit(PARALLEL_READS).map(others, async (instance) => {
      const worlds = await Promise.all((await getSaves(instance.path).list().catch(() => [])).map(findRealPath))
      return worlds.includes(world) ? instance.name : []
    })
    return found.flat()
  }

  async deleteSave({ saveName, instancePath }: { saveName: string; instancePath?: string }) {
    requireString(saveName)
    const saves = instancePath ? getSaves(instancePath) : this.#shared
    const path = saves.getPath(saveName)
    await this.played.assertNotPlayed([path])
    // Behind a link, the world stays.
    const target = await getLinkTarget(path)
    const remove = async () => {
      await saves.remove(saveName)
      return new Map(target ? [[path, target]] : [])
    }
    await (instancePath ? moveWorlds(instancePath, remove) : remove())
  }

  async installFromMarket({ market, instancePath, file }: Parameters<InstanceSavesServiceMethods['installFromMarket']>[0]) {
    if (market !== MarketType.CurseForge) throw new TypeError('Unsupported market type')
    const provider = await this.app.registry.get(kMarketProvider)
    // It stays there for a while: others may want the same world.
    const [installed] = await provider.installFile({ market, file, directory: this.#shared.path })
    if (!installed) throw new AnyError('MarketFileNotFoundError', 'CurseForge does not have this world any more')
    return this.importSave({ instancePath, path: installed.path, curseforge: installed.metadata.curseforge })
  }

  async shareSave({ instancePath, saveName }: { instancePath: string; saveName: string }) {
    const path = getSaves(instancePath).getPath(saveName)
    if (await missing(path)) throw new AnyError('InstanceDeleteNoSave', `Cannot find save ${saveName}`, {}, { saveName })
    if ((await this.isSaveLinked(instancePath)) || (await this.#shared.isLinkedFrom(path))) return undefined
    await this.played.assertNotPlayed([path])
    let shared: string | undefined
    await moveWorlds(instancePath, async () => new Map([[path, (shared = await this.#shared.take(path))]]))
    return shared
  }

  async isSaveLinked(instancePath: string) {
    requireString(instancePath)
    return isLinkTo(getSaves(instancePath).path, this.#shared.path)
  }

  async linkSharedSave(instancePath: string) {
    if (await this.isSaveLinked(instancePath)) return
    const saves = getSaves(instancePath)
    await this.played.assertNotPlayed(await saves.list())
    const stats = await lstat(saves.path).catch(handleOnlyNotFound)
    await makeFolder(this.#shared.path)
    await moveWorlds(instancePath, async () => {
      let moved = await findRealPaths(saves)
      await replaceBy(saves.path, async (link) => {
        // Comes first: the worlds only leave the game when it will find them again.
        await linkDirectory(this.#shared.path, link).catch((cause) => {
          if (!isWithoutLinks(cause)) throw cause
          const message = 'This disk cannot have links, so the game keeps its own worlds. Single ones can still move to the shared folder and back.'
          throw new AnyError('SaveLinkUnsupportedError', message, { cause })
        })
        // The player made it, and what it leads to may belong to another launcher.
        if (stats?.isSymbolicLink()) await rm(saves.path)
        else if (stats) moved = await this.#shareAll(saves)
      })
      return moved
    })
  }

  /**
   * Moves all worlds of an instance to the shared folder, and removes their own. After a failure they are back.
   * @returns where the instance will find them, by their paths before
   */
  async #shareAll(saves: SaveFolder) {
    const moved = new Map<string, string>()
    const undo: (() => Promise<unknown>)[] = []
    try {
      for (const name of await readdirIfPresent(saves.path)) {
        const path = join(saves.path, name)
        const target = await getLinkTarget(path)
        if (target && isInside(this.#shared.path, target)) {
          await rm(path)
          undo.push(() => linkDirectory(target, path))
          moved.set(path, join(saves.path, basename(target)))
        } else {
          const shared = await this.#shared.take(path)
          undo.push(() => saves.take(shared, name))
          moved.set(path, join(saves.path, basename(shared)))
        }
      }
      // Fails when the game has made a world meanwhile.
      await rmdir(saves.path)
      return moved
    } catch (error) {
      for (const giveBack of undo) await giveBack().catch(this.error)
      throw error
    }
  }

  async unlinkSharedSave(instancePath: string) {
    if (!(await this.isSaveLinked(instancePath))) return
    const saves = getSaves(instancePath)
    await this.played.assertNotPlayed(await saves.list())
    await moveWorlds(instancePath, async () => {
      const shared = await findRealPaths(saves)
      await rm(saves.path)
      await mkdir(saves.path)
      return shared
    })
  }

  async linkSaveAsServerWorld({ instancePath, saveName }: { instancePath: string; saveName: string }) {
    requireString(saveName)
    this.log(`Link save ${saveName} as server world in instance ${instancePath}.`)
    const save = isAbsolute(saveName) ? resolve(saveName) : getSaves(instancePath).getPath(saveName)
    if (await missing(save)) throw new AnyError('InstanceLinkSaveNotFoundError', 'The save is not found.', {}, { saveName })
    await this.played.assertNotPlayed([save, getServerWorld(instancePath)])

    const current = await findServerWorld(instancePath)
    if (current && isSamePath(current, save)) {
      this.log(`The save ${saveName} is already linked as server world in instance ${instancePath}.`)
      return
    }
    await replaceServerWorld(instancePath, save)
  }

  async getLinkedSaveWorld(instancePath: string) {
    requireString(instancePath)
    return findServerWorld(instancePath)
  }

  async showDirectory(instancePath: string) {
    requireString(instancePath)
    await this.app.shell.openDirectory(getSaves(instancePath).path)
  }

  async #start(formerFolder: string) {
    await makeFolder(this.#shared.path)
    await this.#shared.clean().catch(this.error)
    if (await isDirectory(formerFolder)) await this.#takeFormer(formerFolder)
    // The index opens later than the first page asks for worlds.
    this.app.registry.getOrCreate(ResourceManager).then((resources) => deleteOldArchives(this.#shared.path, resources)).catch(this.error)
  }

  /** Earlier versions of the launcher had another folder for shared worlds. The links of the games follow them. */
  async #takeFormer(folder: string) {
    const { instances } = await this.instances.getSharedInstancesState()
    const lead = (from: string, to: string) => Promise.all(instances.map(({ path }) => repointLinks(path, from, to)))
    for (const name of await readdirIfPresent(folder)) {
      const world = join(folder, name)
      try {
        const taken = await this.#shared.take(world)
        if (basename(taken) !== name) await lead(world, taken)
      } catch (error) {
        this.warn(`Fail to move ${name} to the shared saves`, error)
      }
    }
    await lead(folder, this.#shared.path)
    await rmdir(folder).catch(() => {})
  }

  async #assertManaged(instancePath: string) {
    const { all } = await this.instances.getSharedInstancesState()
    if (!all[instancePath] || (await missing(instancePath))) throw new Error(`Cannot find managed instance ${instancePath}`)
  }
}

/** Where worlds lie whose folder may be a link, by their paths through it. */
async function findRealPaths(saves: SaveFolder): Promise<Map<string, string>> {
  const folder = (await getLinkTarget(saves.path)) ?? saves.path
  return new Map((await saves.list()).map((path) => [path, join(folder, basename(path))]))
}

const copySave = (from: string, to: string) => copyPassively(from, to, (path) => path !== join(from, SESSION_LOCK))
