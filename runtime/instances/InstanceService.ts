import { basename, join, relative } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import type { Instance } from '#shared/instances/Instance'
import { makeUniqueName } from '#shared/instances/makeUniqueName'
import { InstancesSchema } from '#shared/schemas/instance'
import type { CreateInstanceOptions, EditInstanceOptions, InstanceServiceMethods } from '#shared/services/InstanceService'
import { InstanceServiceKey } from '#shared/services/keys'
import { InstanceState } from '#shared/state/InstanceState'
import type { SharedState } from '#shared/state/StateClass'
import { toGameFileName } from '#shared/util/fileNames'
import { tryParseUrl } from '#shared/util/tryParseUrl'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { getImageType } from '../core/media/getImageType.ts'
import { ImageStorage } from '../core/media/ImageStorage.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey, type PathResolver } from '../core/registry/keys.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { requireObject, requireString } from '../core/services/requireArgument.ts'
import { Singleton } from '../core/services/Singleton.ts'
import { StatefulService } from '../core/services/StatefulService.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { FileWork } from '../core/tasks/FileWork.ts'
import { kTaskExecutor, type SubmitTask } from '../core/tasks/keys.ts'
import { isSamePath } from '../files/isSamePath.ts'
import { hardLinkFiles, isHardLinked } from '../files/links.ts'
import { makeFolder } from '../files/makeFolder.ts'
import { findMoved } from '../files/movedGames.ts'
import { EPERM_ERROR, exists, isSystemError } from '../files/presence.ts'
import { removeFolder } from '../files/removeFolder.ts'
import { createSafeFile, type SafeFile } from '../files/safeFile.ts'
import { tryReadJson } from '../files/tryReadJson.ts'
import { validateDirectory } from '../files/validateDirectory.ts'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { LockKey } from '../game/versions/LockKey.ts'
import { VersionMetadataService } from '../game/versions/VersionMetadataService.ts'
import { copyInstanceFiles } from './copyInstanceFiles.ts'
import { createNewRecord } from './createInstanceRecord.ts'
import { getInstanceChanges } from './instanceChanges.ts'
import { InstanceFolders } from './InstanceFolders.ts'
import { InstanceRecords } from './InstanceRecords.ts'
import { copyServerWorld, repairServerWorldLink } from './saves/serverWorld.ts'

/** Delay before a folder without an instance is checked again, in ms. It doubles with each check. */
const FIRST_DELAY = 1000

/** Content of `instances.json`. */
interface InstanceList {
  /** No longer used, but kept in files that contain it. */
  selectedInstance: string
  /** Paths of the instances outside the launcher's own folder, even if their disk is not connected. */
  instances: string[]
}

@ExposeServiceKey(InstanceServiceKey)
export class InstanceService extends StatefulService<SharedState<InstanceState>> implements InstanceServiceMethods {
  readonly #folders: InstanceFolders
  readonly #records: InstanceRecords
  readonly #listFile: SafeFile<InstanceList>
  #list: InstanceList = { selectedInstance: '', instances: [] }
  readonly #removeHandlers = new Map<string, WeakRef<() => unknown>[]>()
  #endWatch = () => {}

  // These functions are properties, so that pages cannot call them.
  /** Adds the instance in a folder to the list of instances. Returns whether there is one. */
  readonly loadInstance = async (path: string): Promise<boolean> => {
    requireString(path)
    const folder = this.#folders.getPathUnder(path.trim())
    const instance = await this.#read(this.#findAt(folder)?.path ?? folder)
    if (!instance) return false
    await this.#nameCopy(instance, this.state.instances)
    this.state.instanceAdd(instance)
    await this.#saveList()
    return true
  }

  /** The handler stops work in the instance's folder before the folder is deleted. The caller has to keep a reference to it. */
  readonly registerRemoveHandler = (path: string, handler: () => unknown) => {
    this.#removeHandlers.set(path, [...(this.#removeHandlers.get(path) ?? []), new WeakRef(handler)])
  }

  /** Creates an instance that appears only when all its files are complete. */
  readonly createFilledInstance = async (options: CreateInstanceOptions, fill: (folder: string) => Promise<void>) => {
    await this.initialize()
    let instance!: Instance
    const name = makeUniqueName(
      options.name.trim(),
      this.state.instances.map((each) => each.name),
    )
    // Store a copy of the icon: it may be in the folder of another launcher, which the user deletes after the import.
    const icon = options.icon && (await this.#keepIcon(options.icon).catch(() => ''))
    await this.#folders.createWhole(name, fill, async (folder, path) => {
      instance = await this.#write(createNewRecord({ ...options, name, icon }, path), folder)
    })
    return this.#add(instance)
  }

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
    @Inject(VersionMetadataService) private readonly versions: VersionMetadataService,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(ImageStorage) private readonly images: ImageStorage,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(
      app,
      () => states.registerStatic(new InstanceState(), InstanceServiceKey),
      () => this.#start(),
    )
    this.#folders = new InstanceFolders(getPath)
    this.#records = new InstanceRecords(this.logger)
    const [path, earlierPath] = [this.getAppDataPath('instances.json'), getPath('instances.json')]
    this.#listFile = createSafeFile(path, InstancesSchema, this.logger, [earlierPath])
    app.registryDisposer(() => this.#records.waitForWrites())
  }

  async getSharedInstancesState() {
    await this.initialize()
    return this.state
  }

  async createInstance(options: CreateInstanceOptions) {
    requireObject(options)
    if (!options.name?.trim()) throw new TypeError('payload.name should not be empty!')
    await this.initialize()
    const path = options.path ? this.#folders.getPathUnder(options.path) : await this.#folders.create(options.name.trim())
    if (options.path ? this.#findAt(path) : this.#find(path)) throw new AnyError('InstanceExistsError', `There is already an instance in ${path}`)
    await makeFolder(path)
    return this.#add(await this.#write(createNewRecord(options, path)))
  }

  async duplicateInstance(path: string) {
    requireString(path)
    await this.initialize()
    const source = this.#find(path)
    if (!source) return ''
    return this.submit(new FileWork('work.copyGame', { name: source.name }, { reads: [path] }, (next) => this.#duplicate(source, next)))
  }

  async deleteInstance(path: string) {
    requireString(path)
    await this.initialize()
    const instance = this.#find(path)
    if (!instance) return
    // Keep the instance: without it, the user could no longer end its running game or server in the launcher.
    if (await this.#isParked(path)) {
      throw new AnyError('InstanceInUseError', `The game or a server of ${instance.name} is running. End it first.`)
    }
    if (this.#folders.isUnderManaged(path)) {
      const files = { changes: [path], isTakenUp: true }
      const remove = () => this.mutex.of(LockKey.instanceRemove(path)).runExclusive(() => this.#deleteFolder(instance))
      await this.submit(new FileWork('work.deleteGame', { name: instance.name }, files, remove, false))
    } else {
      await this.#drop(path)
      await this.#saveList(path)
      await this.#folders.deleteFetched(path)
    }
  }

  async editInstance(options: EditInstanceOptions) {
    requireObject(options)
    const { instancePath: path } = options
    if (!path) return
    await this.initialize()
    const instance = await this.#findOrLoad(path)
    if (!instance) {
      const known = this.state.instances.map((each) => each.path).join(', ')
      return this.error(new AnyError('InstanceNotFoundError', `Fail to find ${path}. Existed: ${known}.`))
    }
    const changes = getInstanceChanges(instance, options)
    // Compare names, not folders: a folder keeps the first name of its instance.
    if (changes.name && this.state.instances.some((each) => each !== instance && each.name === changes.name)) {
      this.error(new AnyError('InstanceNameDuplicatedError', `Another instance is named ${changes.name}`))
      delete changes.name
    }
    if (changes.icon) changes.icon = await this.#keepIcon(changes.icon)
    if (Object.keys(changes).length === 0) return

    this.log(`Modify instance ${path} (${instance.name}) ${describe(changes)}.`)
    this.state.instanceEdit({ ...changes, path })
    await this.#records.waitForWrites(path)
  }

  async addIcon(file: string) {
    requireString(file)
    if (!(await getImageType(file))) throw new AnyError('NoImageError', `"${file}" is no image.`)
    return this.images.addImage(file)
  }

  @Singleton((id: string) => id)
  async acquireInstanceById(id: string) {
    requireString(id)
    await this.initialize()
    const name = toGameFileName(id, '!')
    const path = this.#folders.getPathUnder(name)
    const known = this.#findAt(path)
    this.log(`${known ? 'Acquire existed' : 'Create new'} instance ${id} -> ${path}`)
    return known?.path ?? this.createInstance({ name, path })
  }

  async validateInstancePath(path: string) {
    requireString(path)
    await this.initialize()
    const problem = await validateDirectory(this.app.platform, path, true)
    if (problem && problem !== 'exists') return problem
    return (await this.#findOrLoad(path)) ? undefined : 'bad'
  }

  async #start() {
    const list = await this.#listFile.read()
    this.#list = { ...list, instances: await Promise.all(list.instances.map(findMoved)) }
    const managed = await this.#folders.list()
    const external = this.#getListed().filter((path) => !managed.some((own) => isSamePath(own, path)))
    // Not awaited, as deleting large folders may take long.
    for (const path of await this.#folders.listUnfinished()) removeFolder(path).catch(this.error)
    this.log(`Found ${managed.length} managed instances and ${external.length} external instances.`)
    const read = await Promise.all([...new Set([...external, ...managed])].map((path) => this.#read(path)))
    const instances = read.filter((instance) => instance !== undefined)
    // Longer paths first, as file managers append something to the name of a copied folder.
    const copiesFirst = instances.toSorted((a, b) => b.path.length - a.path.length)
    for (const instance of copiesFirst) await this.#nameCopy(instance, instances)
    for (const instance of instances) this.state.instanceAdd(instance)
    await this.#folders.removeEmpty(managed.filter((path) => !this.#find(path)))
    // The instances must also load when the disk is full.
    await this.#saveList().catch(this.error)

    this.state.subscribe('instanceEdit', ({ path }) => {
      const instance = this.#find(path)
      if (instance) this.#records.write(instance).then(() => this.log(`Saved instance ${path}`), this.error)
    })
    this.#watch()
    this.app.registryDisposer(() => this.#endWatch())
    // The watcher ends when the instances' disk is disconnected, and misses all changes until the disk is back.
    void this.app.registry.get(kSettings).then((settings) =>
      settings.subscribe('invalidGameDataPathSet', (problem) => {
        if (!problem) this.#lookAgain().catch(this.error)
      }),
    )
  }

  #watch() {
    this.#endWatch()
    try {
      this.#endWatch = this.#folders.watch((path) => this.#follow(path).catch(this.error), this.error)
    } catch (error) {
      // Systems limit the number of watched folders. Without a watcher, changes are found at the next start.
      this.warn('Fail to watch the instances', error)
    }
  }

  async #lookAgain() {
    this.#watch()
    const known = this.state.instances.map(({ path }) => path).filter((path) => this.#folders.isUnderManaged(path))
    for (const path of new Set([...known, ...(await this.#folders.list())])) await this.#follow(path)
  }

  /** Updates the list of instances after the user has renamed, deleted or restored a folder in a file manager. */
  async #follow(path: string, delay = FIRST_DELAY) {
    // Wait until the launcher has deleted the instance. If that fails, the folder is back.
    await this.mutex.of(LockKey.instanceRemove(path)).runExclusive(async () => {
      const isThere = await this.#folders.has(path)
      const instance = this.#findAt(path)
      if (isThere && !instance) {
        // An incomplete copy would be taken for a damaged instance. Copying may take minutes.
        const isWhole = !!(await tryReadJson(join(path, 'instance.json')))
        if (isWhole) await this.loadInstance(path)
        else setTimeout(() => this.#follow(path, 2 * delay).catch(this.error), delay).unref()
      } else if (!isThere && instance) {
        // The folder may only have been renamed. Keep the instance during a game, as the user ends the game through it.
        if (await this.#isParked(path)) {
          const launchService = await this.app.registry.get(LaunchService)
          return void launchService.once('minecraft-exit', () => this.#follow(path).catch(this.error))
        }
        await this.#drop(path)
      }
    })
  }

  async #duplicate(source: Instance, next: () => Promise<void>) {
    const { path } = source
    let failures: string[] = []
    let instance!: Instance
    const copy = await this.#folders.createWhole(
      source.name || basename(path),
      async (folder) => {
        failures = await copyInstanceFiles(path, folder, next)
        await this.#shareFiles(path, folder)
      },
      async (folder, copy) => {
        await copyServerWorld(path, folder, copy)
        instance = await this.#write({ ...structuredClone(source), path: copy, name: this.#nameDuplicate(source, copy) }, folder)
      },
    )
    await this.#add(instance)
    if (failures.length === 0) return copy
    const examples = failures.slice(0, 5)
    throw new AnyError(
      'InstanceDuplicateError',
      `${copy} lacks ${failures.length} files that could not be copied: ${examples.join(', ')}`,
      {},
      {
        count: failures.length,
        names: examples.map((file) => relative(path, file)).join(', '),
      },
    )
  }

  async #isParked(path: string): Promise<boolean> {
    const launchService = await this.app.registry.getIfPresent(LaunchService)
    return !!launchService && (launchService.isStarting(path) || (await launchService.isParked(path)))
  }

  #find(path: string): Instance | undefined {
    return this.state.instances.find((instance) => instance.path === path)
  }

  /** Finds an instance by a path that may be spelled in another way, as some disks ignore case. */
  #findAt(path: string): Instance | undefined {
    return this.#find(path) ?? this.state.instances.find((instance) => isSamePath(instance.path, path))
  }

  async #findOrLoad(path: string): Promise<Instance | undefined> {
    return this.#find(path) ?? ((await this.loadInstance(path)) ? this.#find(path) : undefined)
  }

  async #read(path: string): Promise<Instance | undefined> {
    try {
      // An instance that has lost its game version gets no default, as a wrong version could damage its worlds.
      const instance = await this.#records.read(path)
      this.log(`Loaded instance ${path}`)
      await repairServerWorldLink(path).catch(this.error)
      return instance
    } catch (error) {
      this.warn(`Cannot load instance json ${path}`, error)
      if (!isSystemError(error, 'EACCES', EPERM_ERROR)) return
      void this.app.registry.get(kSettings).then((settings) => settings.unreadableGameAdd(path))
    }
  }

  /** A copy from a file manager has the same name as its original. It gets the name of its folder instead, and keeps that. */
  async #nameCopy(copy: Instance, all: readonly Instance[]) {
    const { name, creationDate } = copy
    if (!creationDate || hasOwnFolder(copy)) return
    const original = all.find((each) => each !== copy && each.name === name && each.creationDate === creationDate)
    // If the old path is gone, this is no copy: the instance's folder was renamed, and the list still has the old path.
    if (!original || !(await exists(original.path))) return
    copy.name = basename(copy.path)
    await this.#records.write(copy).catch(this.error)
  }

  /** Shares options and servers with the other instances if the original does. */
  async #shareFiles(path: string, copy: string) {
    for (const name of ['options.txt', 'servers.dat']) {
      const shared = this.getPath(name)
      if (await isHardLinked(shared, join(path, name))) await hardLinkFiles(shared, join(copy, name)).catch(this.error)
    }
  }

  /** Original name with the number of the copy's folder, or another number if the folder has none. */
  #nameDuplicate({ name, path }: Instance, copy: string): string {
    const original = name || basename(path)
    const number = basename(copy).slice(toGameFileName(original).length)
    return makeUniqueName(
      original + number,
      this.state.instances.map((each) => each.name),
    )
  }

  /**
   * Writes the record of a new instance.
   * @param folder temporary folder, if the instance is moved to its path later
   */
  async #write(record: Instance, folder = record.path): Promise<Instance> {
    const now = Date.now()
    const instance = { ...record, creationDate: now, lastAccessDate: now }
    instance.runtime.minecraft ||= this.versions.getLatestRelease()
    await this.#records.write({ ...instance, path: folder })
    const packFolders = ['resourcepacks', 'shaderpacks'].map((name) => join(folder, name))
    await Promise.allSettled(packFolders.map((path) => makeFolder(path)))
    return instance
  }

  async #add(instance: Instance): Promise<string> {
    this.state.instanceAdd(instance)
    await this.#saveList()
    this.log(`Created instance with option ${describe(instance)}`)
    return instance.path
  }

  async #deleteFolder(instance: Instance) {
    const { path } = instance
    // Cancel work that waits for the instance's folder, as it will not exist any more.
    this.mutex.of(LockKey.instance(path)).cancel()
    try {
      // Remove the instance from the list before its files are deleted, so that it cannot be launched meanwhile.
      const remove = () => this.#folders.delete(path, () => this.state.instanceRemove(path))
      await this.#records.runWithoutWriting(path, () => this.#drop(path, remove))
    } catch (cause) {
      if (!this.#find(path)) this.state.instanceAdd(instance)
      // The record may be deleted already. Without it, the next start would not find the remaining files.
      await this.#records.write(instance).catch(this.error)
      const { code } = cause as NodeJS.ErrnoException
      throw new InternalError('InstanceDeleteError', `Fail to delete ${path}`, { cause }, { code })
    }
  }

  /** Removes an instance from the list, after all work in its folder has stopped. */
  async #drop(path: string, remove = async () => this.state.instanceRemove(path)) {
    const handlers = this.#removeHandlers.get(path) ?? []
    this.#removeHandlers.delete(path)
    await Promise.allSettled(handlers.map(async (handler) => handler.deref()?.()))
    await this.states.runUnwatched(path, remove)
  }

  /** If the icon is the URL of a local file, stores a copy and returns the URL of that. */
  async #keepIcon(icon: string): Promise<string> {
    const url = tryParseUrl(icon)
    const file = url?.host === 'launcher' && url.pathname === '/media' && url.searchParams.get('path')
    if (!file) return icon
    return this.addIcon(file).catch((error) => {
      if (error.name === 'NoImageError') throw error
      this.error(error)
      return icon
    })
  }

  #getListed(): string[] {
    return this.#list.instances.map((path) => this.#folders.getPathUnder(path.trim()))
  }

  /** Saves the paths of instances outside the launcher's own folder, if they have changed. */
  async #saveList(removed?: string) {
    const paths = new Set([...this.#getListed(), ...this.state.instances.map(({ path }) => path)])
    const instances = [...paths].filter((path) => path !== removed && !this.#folders.isUnderManaged(path))
    if (isDeepStrictEqual(instances, this.#list.instances)) return
    this.#list = { ...this.#list, instances }
    await this.#listFile.write(this.#list)
  }
}

/** Whether an instance's folder has the instance's name, with or without a number. */
function hasOwnFolder({ path, name }: Instance): boolean {
  const [folder, wanted] = [basename(path), toGameFileName(name)]
  return folder.startsWith(wanted) && /^\d*$/.test(folder.slice(wanted.length))
}

/** Text for the log, without the environment variables and the command, as these may contain passwords. */
const describe = (fields: object) => JSON.stringify({ ...fields, env: undefined, preExecuteCommand: undefined }, undefined, 2)
