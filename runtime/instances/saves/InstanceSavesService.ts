/*
 * Lists, watches, copies, imports, exports, shares and deletes the worlds of instances, and gives
 * them to an instance's server. A world lies in the `saves` folder of an instance or in the shared
 * folder, to which an instance can link single worlds or its whole `saves`. Methods check their
 * arguments first and then submit a `FileWork` that names the files it reads, adds or changes, so
 * that tasks do not disturb each other. Those that take worlds away go through `#takeAway`, which
 * refuses worlds being played. When worlds change their place, `moveWorlds` receives a map from
 * old to new paths, so that the server can follow.
 */
import { once } from 'node:events'
import { lstat, mkdir, rmdir, unlink, writeFile } from 'node:fs/promises'
import { basename, dirname, extname, isAbsolute, join, resolve } from 'node:path'
import pLimit from 'p-limit'
import { AnyError } from '#shared/exceptions/AnyError'
import { ImportSaveException } from '#shared/exceptions/Exception'
import type { Instance } from '#shared/instances/Instance'
import { MarketType } from '#shared/market/MarketType'
import type { CloneSaveOptions, ExportSaveOptions, ImportSaveOptions, InstanceSavesServiceMethods } from '#shared/services/InstanceSavesService'
import { InstanceSavesServiceKey } from '#shared/services/keys'
import type { GameExit } from '#shared/services/LaunchService'
import { getInstanceSaveKey } from '#shared/services/stateKeys'
import { Saves } from '#shared/state/Saves'
import type { WorkName } from '#shared/tasks/WorkName'
import { toGameFileName } from '#shared/util/fileNames'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { requireObject, requireString } from '../../core/services/requireArgument.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import type { FileUse } from '../../core/tasks/FileUse.ts'
import { FileWork, type Next, type RunPart } from '../../core/tasks/FileWork.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { copyPassively } from '../../files/copyPassively.ts'
import { findRealPath } from '../../files/findRealPath.ts'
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
import { packSave, refuseOtherEdition, unpackSaves } from './archives.ts'
import { deleteOldArchives } from './deleteOldArchives.ts'
import { PlayedWorlds } from './PlayedWorlds.ts'
import { CURSEFORGE_MARKER, getInstanceSaveHeader, readInstanceSaveMetadata } from './readSave.ts'
import { SaveFolder, SESSION_LOCK } from './SaveFolder.ts'
import { findServerWorld, getServerWorld, listServerWorlds, moveWorlds, replaceServerWorld } from './serverWorld.ts'

/**
 * Limits how many worlds or instances are read at the same time, as an instance can have a great
 * many of them.
 */
const PARALLEL_READS = 8

const getSaves = (instancePath: string) => new SaveFolder(join(instancePath, 'saves'))

/**
 * Keeps no list of worlds itself: each call looks at the disk again. Only `watch` holds a state,
 * which follows the changes of the files.
 */
@ExposeServiceKey(InstanceSavesServiceKey)
export class InstanceSavesService extends AbstractService implements InstanceSavesServiceMethods {
  /**
   * Folder of the worlds that all instances can use. `#start` creates it and clears it of
   * unfinished worlds.
   */
  readonly #shared: SaveFolder

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(InstanceService) private readonly instances: InstanceService,
    @Inject(LaunchService) private readonly launch: LaunchService,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
    @Inject(PlayedWorlds) private readonly played: PlayedWorlds,
    @Inject(kGameDataPath) getPath: PathResolver,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    // The callback uses `#shared`, which is only set after `super` returns, so it must not run
    // during the constructor. `shared-saves` is the former place of the shared worlds, `saves` the
    // present one.
    super(app, () => this.#start(getPath('shared-saves')))
    this.#shared = new SaveFolder(getPath('saves'))
  }

  async getInstanceSaves(instancePath: string) {
    requireString(instancePath)
    const paths = await getSaves(instancePath).list()
    return Promise.all(paths.map((path) => getInstanceSaveHeader(path, basename(instancePath))))
  }

  /**
   * Names the worlds whose files lie in the instance itself. If the whole folder is a link, none
   * of its worlds do, and single links are left out too. The worlds of the server are added at the
   * end.
   */
  async listOwnWorlds(instancePath: string) {
    const saves = (await this.isSaveLinked(instancePath)) ? [] : await this.getInstanceSaves(instancePath)
    const own = saves.filter(({ linkTo }) => !linkTo).map(({ name }) => name)
    return [...own, ...(await listServerWorlds(instancePath))]
  }

  async getSharedSaves() {
    const paths = await this.#shared.list()
    // An unreadable world becomes `undefined` and is filtered out, so that it does not hide all
    // the others.
    const saves = await Promise.all(paths.map((path) => readInstanceSaveMetadata(path).catch(() => undefined)))
    return saves.filter((save) => save !== undefined)
  }

  /**
   * Builds a state that follows the worlds of an instance. A change passes from the watcher
   * through `onChange` to `waiting`, or to `parked` while a game runs, and `readWaiting` finally
   * puts the world into the state.
   */
  async watch(instancePath: string) {
    requireString(instancePath)
    const lock = this.mutex.of(LockKey.instance(instancePath))
    return this.states.registerOrGet<Saves>(getInstanceSaveKey(instancePath), async ({ defineAsyncOperation }) => {
      const state = new Saves()
      /** Worlds that a running game has saved. They are read after its end, as it saves every few minutes. */
      const parked = new Set<string>()
      // Paths of worlds that the next reading takes. As a set, it holds a world once, however
      // often its file changes.
      const waiting = new Set<string>()
      const readWaiting = async () => {
        const limit = pLimit(PARALLEL_READS)
        const paths = [...waiting]
        // Emptied before the first file is read: a world that changes during the reading is then
        // added again and not lost.
        waiting.clear()
        await limit.map(paths, async (path) => {
          try {
            state.instanceSaveUpdate(await readInstanceSaveMetadata(path, basename(instancePath)))
          } catch (error) {
            this.warn(`Parse save in ${path} failed. Skip it.`, error)
          }
        })
      }
      // Waits for the lock of the instance, so that no half-installed world is read.
      const readChanged = defineAsyncOperation(() => lock.runExclusive(readWaiting))
      /** Reads a changed world when no install locks the instance, together with all others that wait until then. */
      const read = async (path: string) => {
        waiting.add(path)
        // The first world starts the reading, and those that follow before it begins just join. If
        // three worlds change during an install, the first waits for the lock and then all three
        // are read in one go.
        if (waiting.size === 1) await readChanged()
      }
      // False during the first scan of the folder, when each world is reported as if it were new.
      // These are only collected, and read together below.
      let isListed = false
      const onChange = async (file: string, isThere: boolean) => {
        // Only `level.dat` is watched, so `saves/A/level.dat` stands for the world `saves/A`.
        const path = join(instancePath, dirname(file))
        // Tells a new world from a changed one. A new world is shown even while a game runs, but a
        // known one can wait for the game's end.
        const isKnown = state.saves.some((save) => save.path === path)
        if (!isThere) await lock.runExclusive(() => state.instanceSaveRemove(path)).catch(() => {})
        else if (!isListed) waiting.add(path)
        else if (isKnown && (await this.launch.isParked(instancePath))) parked.add(path)
        else await read(path)
      }
      const onExit = ({ gameDirectory }: GameExit) => {
        // The event is sent for games of all instances, but only the end of a game in this folder
        // matters.
        if (gameDirectory !== instancePath) return
        for (const path of parked) void read(path)
        parked.clear()
      }

      // The worlds must also be shown if old temporary folders cannot be deleted.
      await getSaves(instancePath).clean().catch(this.error)
      const watcher = watchFiles(instancePath, ['saves/*/level.dat'], onChange, this.error)
      // Registered before the scan has ended, so that the end of a game during the scan is not
      // missed.
      this.launch.on('minecraft-exit', onExit)
      // `once` rejects if the watcher reports an error first. The worlds found until then are
      // still shown.
      await once(watcher, 'ready').catch(() => {})
      // No pause may come between this and the emptying of `waiting` in `readWaiting`. With a
      // world left in there, the next one would raise the size to 2, and `read` would start
      // nothing.
      isListed = true
      // Complete the list before pages see it, except for the worlds of a running install, which are read later.
      await readWaiting()
      // The launch service lives on without this state, so its listener must go together with the
      // watcher.
      const stop = () => {
        this.launch.off('minecraft-exit', onExit)
        return watcher.close()
      }
      return [state, stop]
    })
  }

  /**
   * Copies a world to one or more instances. The source and all destinations are checked before
   * the task starts, so a wrong path leaves no copies in the instances before it.
   */
  async cloneSave({ srcInstancePath, destInstancePath, saveName, newSaveName = saveName }: CloneSaveOptions) {
    const source = getSaves(srcInstancePath).getPath(saveName)
    if (await missing(source)) throw new AnyError('CloneSaveSaveNotFoundError', `Cannot find save ${saveName}`, {}, { saveName })
    // Accepts a single path as well as a list of them.
    const destinations = [destInstancePath].flat()
    const { all } = await this.instances.getSharedInstancesState()
    for (const instancePath of destinations) {
      if (all[instancePath]) continue
      throw new AnyError('CloneSaveInstanceNotFoundError', `Cannot find managed instance ${instancePath}`, {}, { instancePath })
    }
    const files = { reads: [source], adds: destinations.map((path) => getSaves(path).path) }
    const copy = async (next: Next) => {
      // `add` finds a free name in each instance by itself, so the same world can be `A (1)` in
      // one and `A` in another.
      for (const path of destinations) await getSaves(path).add(toGameFileName(newSaveName, '!'), (copy) => copySave(source, copy, next))
    }
    await this.submit(new FileWork('work.copyWorld', { name: saveName }, files, copy))
  }

  /**
   * Brings in a world in one of three ways: a folder from the shared worlds is linked, another
   * folder is copied, and anything else is unpacked as an archive. Returns the path of the first
   * world, even if an archive had several.
   */
  async importSave({ instancePath, path, saveName = basename(path), curseforge }: ImportSaveOptions) {
    await this.#assertManaged(instancePath)
    const saves = getSaves(instancePath)
    const isFolder = await isDirectory(path)
    if (isFolder && (await missing(join(path, 'level.dat')))) {
      throw new ImportSaveException({ type: 'instanceImportIllegalSave', path })
    }
    if (isFolder && isInside(this.#shared.path, path)) {
      // The instance shows the whole shared folder, so it already has this world.
      if (await this.isSaveLinked(instancePath)) return path
      return saves.link(path).catch((error) => {
        if (!isWithoutLinks(error)) throw error
        // Without links on this disk, the world leaves the shared folder for the instance. That
        // takes it from its place, so it must not be in use by a game.
        return this.#takeAway([path], { adds: [saves.path] }, () => saves.bring(path))
      })
    }
    // Only archives lose their extension: `World.zip` becomes `World`, while a folder `Map 1.3`
    // keeps its name. Characters that are not allowed become `!`, as in `Isl!and` for `Isl:and`.
    const name = toGameFileName(isFolder ? saveName : basename(saveName, extname(path)), '!')
    // Prepares the worlds in a hidden folder and returns the wanted name of each by its path
    // there. Nothing appears among the instance's worlds until all of them are complete.
    const add = (next: Next, runPart: RunPart) =>
      saves.addAll(async (hidden) => {
        if (isFolder) await copySave(path, hidden, next)
        const worlds = isFolder ? new Map([[hidden, name]]) : await unpackSaves(path, hidden, name, runPart)
        for (const world of worlds.keys()) {
          // Checked before the worlds get their places, so one from another edition makes the
          // whole import fail without leaving anything.
          await refuseOtherEdition(world)
          if (curseforge) await writeFile(join(world, CURSEFORGE_MARKER), JSON.stringify(curseforge))
        }
        return worlds
      })
    const [first] = await this.submit(new FileWork('work.importWorld', { name }, { reads: [path], adds: [saves.path] }, add))
    return first!
  }

  async exportSave(options: ExportSaveOptions) {
    requireObject(options)
    const { instancePath, saveName, zip = true, destination } = options
    requireString(saveName)
    requireString(destination)
    await this.#assertManaged(instancePath)
    // Callers can give the name of a world in the instance or the absolute path of any world.
    const save = isAbsolute(saveName) ? saveName : getSaves(instancePath).getPath(saveName)
    this.log(`Export save from ${instancePath}:${saveName} to ${destination}.`)
    const files = { reads: [save], changes: [destination] }
    // A folder is first written beside the destination and then replaces it, so a failed export
    // does not leave half a world there.
    const write = (next: Next, runPart: RunPart) =>
      zip ? packSave(save, destination, runPart) : replaceBy(destination, (beside) => copySave(save, beside, next))
    await this.submit(new FileWork('work.exportWorld', { name: basename(save) }, files, write))
  }

  /**
   * Finds the games and servers that use a world. Paths are compared after following links, since
   * an instance can reach the same world by a link to it or by one to the whole shared folder.
   */
  async findSharers({ instancePath, path }: { instancePath: string; path: string }) {
    requireString(path)
    const world = await findRealPath(path)
    const { instances } = await this.instances.getSharedInstancesState()
    const limit = pLimit(PARALLEL_READS)
    const find = async (games: readonly Instance[], listWorlds: (game: string) => Promise<string[]>) => {
      const found = await limit.map([...games], async (game) => {
        // An instance whose worlds cannot be listed counts as having none, so that the others are
        // still found.
        const worlds = await Promise.all((await listWorlds(game.path).catch(() => [])).map(findRealPath))
        // An empty list disappears in `flat`, which leaves just the names of those that have the
        // world.
        return worlds.includes(world) ? game.name : []
      })
      return found.flat()
    }
    // The asking instance is left out of the games but not of the servers, because its own server
    // can run the world too.
    return {
      games: await find(
        instances.filter((game) => game.path !== instancePath),
        (game) => getSaves(game).list(),
      ),
      servers: await find(instances, async (game) => [getServerWorld(game)]),
    }
  }

  /**
   * Deletes a world of an instance, or one of the shared folder if no instance is given. `getPath`
   * rejects names that lead elsewhere, such as `..` or `B/region`.
   */
  async deleteSave({ saveName, instancePath }: { saveName: string; instancePath?: string }) {
    requireString(saveName)
    const saves = instancePath ? getSaves(instancePath) : this.#shared
    const path = saves.getPath(saveName)
    const remove = async () => {
      // Of a shared world, only the link is deleted. The server can continue with the world itself.
      const target = await getLinkTarget(path)
      await saves.remove(saveName)
      // Leads a server from the deleted link to the shared world. For a real world the map is
      // empty, as there is nothing left to continue with.
      return new Map(target ? [[path, target]] : [])
    }
    const name = { path: 'work.deleteWorld', param: { name: basename(path) } }
    await this.#takeAway<unknown>([path], { isTakenUp: true }, () => (instancePath ? moveWorlds(instancePath, remove) : remove()), name)
  }

  async installFromMarket({ market, instancePath, file }: Parameters<InstanceSavesServiceMethods['installFromMarket']>[0]) {
    if (market !== MarketType.CurseForge) throw new TypeError('Unsupported market type')
    const provider = await this.app.registry.get(kMarketProvider)
    // The archive stays in the shared folder for a few days, as the user may add the world to other instances.
    const [installed] = await provider.installFile({ market, file, directory: this.#shared.path })
    // An empty result has no path to import.
    if (!installed) throw new AnyError('MarketFileGoneError', 'CurseForge does not have this world any more')
    // The installed path is a file, so it is unpacked like other archives although it lies in the
    // shared folder, where a folder would be linked. The ids are written into the world.
    return this.importSave({ instancePath, path: installed.path, curseforge: installed.metadata.curseforge })
  }

  /**
   * Moves a world to the shared folder and returns its new path there, or `undefined` if it is
   * already shared. The instance keeps no link to it, but its server follows.
   */
  async shareSave({ instancePath, saveName }: { instancePath: string; saveName: string }) {
    const path = getSaves(instancePath).getPath(saveName)
    if (await missing(path)) throw new AnyError('InstanceDeleteNoSave', `Cannot find save ${saveName}`, {}, { saveName })
    if ((await this.isSaveLinked(instancePath)) || (await this.#shared.isLinkedFrom(path))) return undefined
    let shared: string | undefined
    // The new path is needed twice: in the map for the server, and as the result. It can differ in
    // name, as `take` avoids names that are there.
    const share = async () => new Map([[path, (shared = await this.#shared.take(path))]])
    await this.#takeAway([path], { adds: [this.#shared.path] }, () => moveWorlds(instancePath, share))
    return shared
  }

  async isSaveLinked(instancePath: string) {
    requireString(instancePath)
    return isLinkTo(getSaves(instancePath).path, this.#shared.path)
  }

  /**
   * Replaces an instance's folder of worlds by a link to the shared folder, after its own worlds
   * have moved there. Does nothing if the link is there already.
   */
  async linkSharedSave(instancePath: string) {
    if (await this.isSaveLinked(instancePath)) return
    const saves = getSaves(instancePath)
    // `lstat` does not follow links, so a link in place of the folder can be told from a real one.
    // Without either, this is `undefined`.
    const stats = await lstat(saves.path).catch(handleOnlyNotFound)
    await makeFolder(this.#shared.path)
    const link = async () => {
      // Must be read before the folder is replaced, as the old worlds cannot be listed through the
      // new link. This map serves if a link of the user is replaced: the worlds stay, and the
      // server is led to their real place.
      let moved = await findRealPaths(saves)
      // The new link is made beside the folder and takes its place only after the callback has
      // emptied and removed the old one.
      await replaceBy(saves.path, async (link) => {
        // Create the link to the shared folder first: worlds may only leave the instance if it can find them again.
        await linkDirectory(this.#shared.path, link).catch((cause) => {
          if (!isWithoutLinks(cause)) throw cause
          const message = 'This disk cannot have links, so the game keeps its own worlds. Single ones can still move to the shared folder and back.'
          throw new AnyError('SaveLinkUnsupportedError', message, { cause })
        })
        // A link in place of the instance's folder is from the user, and may lead to another launcher's worlds, which stay there.
        if (stats?.isSymbolicLink()) await unlink(saves.path)
        else if (stats) moved = await this.#shareAll(saves)
      })
      return moved
    }
    const files = { changes: [saves.path], adds: [this.#shared.path] }
    // All worlds of the instance move at once, so a single one that is being played stops the
    // whole change.
    await this.#takeAway(await saves.list(), files, () => moveWorlds(instancePath, link))
  }

  /**
   * Moves all worlds of an instance to the shared folder, and deletes the instance's own folder for them. After a failure, they are moved back.
   * @returns new path of each world in the instance, by its old path
   */
  async #shareAll(saves: SaveFolder) {
    const moved = new Map<string, string>()
    // One step for each entry that has moved, to bring it back under its old name.
    const undo: (() => Promise<unknown>)[] = []
    try {
      // Includes entries that are no worlds, because the folder has to be empty for `rmdir`.
      for (const name of await readdirIfPresent(saves.path)) {
        const path = join(saves.path, name)
        const target = await getLinkTarget(path)
        // Such a world is already in the shared folder. Moving the link would put a second entry
        // for it there, so only the link is removed.
        if (target && isInside(this.#shared.path, target)) {
          await unlink(path)
          undo.push(() => linkDirectory(target, path))
          moved.set(path, join(saves.path, basename(target)))
        } else {
          const shared = await this.#shared.take(path)
          undo.push(() => saves.take(shared, name))
          // The new path leads through the instance, which will be a link by then. If A becomes
          // `A-5` in the shared folder, `saves/A` leads to `saves/A-5`.
          moved.set(path, join(saves.path, basename(shared)))
        }
      }
      // `rmdir` rejects if the game has created a world meanwhile.
      await rmdir(saves.path)
      return moved
    } catch (error) {
      // A step that fails is logged and the rest still run, so that as many worlds as possible
      // return. The caller gets the first error.
      for (const giveBack of undo) await giveBack().catch(this.error)
      throw error
    }
  }

  /**
   * Gives the instance an empty folder of its own again. The worlds stay in the shared folder, and
   * a server that ran one of them goes on with it there.
   */
  async unlinkSharedSave(instancePath: string) {
    if (!(await this.isSaveLinked(instancePath))) return
    const saves = getSaves(instancePath)
    const takeOwnFolder = async () => {
      // Has to come before `unlink`, since the worlds can be listed only as long as the link
      // exists.
      const shared = await findRealPaths(saves)
      await unlink(saves.path)
      await mkdir(saves.path)
      return shared
    }
    await this.#takeAway(await saves.list(), { changes: [saves.path] }, () => moveWorlds(instancePath, takeOwnFolder))
  }

  /**
   * Lets the server of an instance run one of its worlds. The server's previous own world is kept
   * as a backup.
   */
  async linkSaveAsServerWorld({ instancePath, saveName }: { instancePath: string; saveName: string }) {
    requireString(saveName)
    this.log(`Link save ${saveName} as server world in instance ${instancePath}.`)
    const save = isAbsolute(saveName) ? resolve(saveName) : getSaves(instancePath).getPath(saveName)
    if (await missing(save)) throw new AnyError('InstanceLinkSaveNotFoundError', 'The save is not found.', {}, { saveName })
    const [world, current] = [getServerWorld(instancePath), await findServerWorld(instancePath)]
    // The server already has this world, so no task is needed: it can start even while its instance is being copied.
    if (current && isSamePath(current, save)) return this.played.assertNotPlayed([save, world])
    // The save is checked for games too, though it is only read here: a game and a server must not
    // run the same world.
    await this.#takeAway([save, world], { reads: [save], changes: [world] }, () => replaceServerWorld(instancePath, save))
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
    // The former folder is removed once it is empty, so this is skipped at later starts.
    if (await isDirectory(formerFolder)) await this.#takeFormer(formerFolder)
    // Do not wait until the old archives are deleted: this needs the resource index, which may still be opening when pages ask for the worlds.
    this.app.registry
      .getOrCreate(ResourceManager)
      .then((resources) => deleteOldArchives(this.#shared.path, resources))
      .catch(this.error)
  }

  /** Moves worlds from the shared folder of earlier versions, and updates the links of all instances. */
  async #takeFormer(folder: string) {
    const { instances } = await this.instances.getSharedInstancesState()
    // Changes the links of all instances that lead to the first path, or into it, to the second.
    const lead = (from: string, to: string) => Promise.all(instances.map(({ path }) => repointLinks(path, from, to)))
    for (const name of await readdirIfPresent(folder)) {
      const world = join(folder, name)
      try {
        const taken = await this.#shared.take(world)
        // A renamed world needs its own change before the one for the whole folder. Otherwise a
        // link to `shared-saves/A` would become `saves/A`, which is a different world if the name
        // was taken.
        if (basename(taken) !== name) await lead(world, taken)
      } catch (error) {
        this.warn(`Fail to move ${name} to the shared saves`, error)
      }
    }
    await lead(folder, this.#shared.path)
    // Fails if a world could not be moved. The folder then stays, and the next start tries again.
    await rmdir(folder).catch(() => {})
  }

  /** Runs work that moves or deletes worlds. Rejects if one is being played. */
  async #takeAway<Result>(worlds: string[], files: FileUse, work: () => Promise<Result>, { path, param }: WorkName = { path: 'work.moveWorlds', param: {} }) {
    // Checked before the task is submitted, so a refused request never appears as a task.
    await this.played.assertNotPlayed(worlds)
    // `files` comes last and can replace `changes`. Without its own, as in `shareSave`, the worlds
    // themselves count as changed. `linkSaveAsServerWorld` names only the server's world there, as
    // the save is just read.
    return this.submit(new FileWork(path, param, { changes: worlds, ...files }, work, false))
  }

  /**
   * The instance must be known to the launcher and its folder must exist, as it can be on a disk
   * that is not connected.
   */
  async #assertManaged(instancePath: string) {
    const { all } = await this.instances.getSharedInstancesState()
    if (!all[instancePath] || (await missing(instancePath))) throw new Error(`Cannot find managed instance ${instancePath}`)
  }
}

/** Real path of each world, by its path in the instance. The instance's folder of worlds may be a link. */
async function findRealPaths(saves: SaveFolder): Promise<Map<string, string>> {
  // The listed paths lead through the instance. If its folder links to the shared one, `saves/A`
  // is mapped to the A in there, and otherwise to itself.
  const folder = (await getLinkTarget(saves.path)) ?? saves.path
  return new Map((await saves.list()).map((path) => [path, join(folder, basename(path))]))
}

/**
 * Copies the files of a world, with a call of `next` before each, where the task can take a break
 * or stop.
 */
async function copySave(from: string, to: string, next: Next) {
  await copyPassively(from, to, async (path) => {
    await next()
    // Leaves out the lock file of the world, which belongs to the game that has the original open.
    return path !== join(from, SESSION_LOCK)
  })
}
