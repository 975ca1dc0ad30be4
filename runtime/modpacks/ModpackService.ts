/*
 * Turns modpack files into instances and instances into modpack files, and keeps what it learns
 * about a pack for the next time. A pack is identified by the SHA-1 of its content, under which
 * its manifest, settings, file list and market identity are stored, so a moved copy is still
 * known. To read one, the file is hashed, opened as a shared zip and offered to the registered
 * handlers; then the settings and the files are derived from the manifest found. Each opened zip
 * has to be disposed again, on failure too.
 */
import { mkdtemp, stat, unlink } from 'node:fs/promises'
import { basename, dirname, extname, resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import { ModpackException } from '#shared/exceptions/Exception'
import type { Instance } from '#shared/instances/Instance'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { makeUniqueName } from '#shared/instances/makeUniqueName'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import type { MarketRequest } from '#shared/market/MarketRequest'
import { MarketType } from '#shared/market/MarketType'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { getModpackUpstream } from '#shared/modpacks/getModpackUpstream'
import type { ModpackInstanceConfig } from '#shared/modpacks/instanceConfigs'
import { limitModpackConfig } from '#shared/modpacks/limitModpackConfig'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { ModpackServiceKey } from '#shared/services/keys'
import type { ExportModpackOptions, ImportedModpack, ModpackServiceMethods } from '#shared/services/ModpackService'
import { ModpackState } from '#shared/state/ModpackState'
import type { ResourceState } from '#shared/state/ResourceState'
import { findMatchedVersion } from '#shared/versions/loaderVersions'
import { getNormalizeException } from '../core/errors/getNormalizeException.ts'
import { getSerializedError } from '../core/errors/getSerializedError.ts'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { Inject } from '../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../core/registry/keys.ts'
import { AbstractService } from '../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../core/services/ExposeServiceKey.ts'
import { requireObject, requireString } from '../core/services/requireArgument.ts'
import { ServiceStateManager } from '../core/state/ServiceStateManager.ts'
import { kTaskExecutor, type SubmitTask } from '../core/tasks/keys.ts'
import { isSamePath } from '../files/isSamePath.ts'
import { makeFolder } from '../files/makeFolder.ts'
import { handleOnlyNotFound } from '../files/presence.ts'
import { removeFolder } from '../files/removeFolder.ts'
import { VersionService } from '../game/versions/VersionService.ts'
import { InstanceInstallService } from '../instances/install/InstanceInstallService.ts'
import { getModpackUri } from '../instances/install/UpdateFinder.ts'
import { ZipManager, type SharedZip } from '../instances/install/ZipManager.ts'
import { InstanceService } from '../instances/InstanceService.ts'
import { kMarketProvider } from '../market/MarketProvider.ts'
import { ResourceManager } from '../resources/ResourceManager.ts'
import { kResourceWorker, type ResourceWorker } from '../resources/ResourceWorker.ts'
import { exportModpack } from './exportModpack.ts'
import { getContentHash } from './getContentHash.ts'
import { moveArchiveFiles } from './modpackFiles.ts'
import type { ModpackHandler, ModpackIdentity, ModpackType } from './ModpackHandler.ts'
import { findModpackHandler, listModpackFiles, type ReadModpack } from './readModpack.ts'

/** Timeout for the market's answer which modpack a file is, in ms. Without the answer, the instance gets no updates. */
const MARKET_TIMEOUT = 3000

/**
 * The formats are not built in: until handlers are registered, no archive is recognised by its
 * content.
 */
@ExposeServiceKey(ModpackServiceKey)
export class ModpackService extends AbstractService implements ModpackServiceMethods {
  readonly #handlers = new Map<ModpackType, ModpackHandler>()
  /** SHA-1 of the modpacks whose manifest was read since the start. `#rememberManifest` skips them. */
  readonly #seen = new Set<string>()
  /** SHA-1 of the modpacks that pages have opened, by path. */
  readonly #opened = new Map<string, string>()

  // A property, as pages can call all methods of a service, and must not register handlers.
  readonly registerHandler = (type: ModpackType, handler: ModpackHandler) => void this.#handlers.set(type, handler)

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ResourceManager) private readonly resources: ResourceManager,
    @Inject(InstanceService) private readonly instances: InstanceService,
    @Inject(InstanceInstallService) private readonly installer: InstanceInstallService,
    @Inject(VersionService) private readonly versions: VersionService,
    @Inject(ZipManager) private readonly zips: ZipManager,
    @Inject(ServiceStateManager) private readonly states: ServiceStateManager,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
    @Inject(kResourceWorker) private readonly worker: ResourceWorker,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
  ) {
    super(app)
    // Packs that appear among the resources get their manifest stored in the background. Nobody
    // waits for it, so a failure is only logged.
    resources.context.eventBus.on('resourceParsed', (sha1, domain) => {
      if (domain === 'modpacks') this.#rememberManifest(sha1).catch((error) => this.warn(`Fail to read the modpack ${sha1}`, error))
    })
  }

  /**
   * Resolves to a state that pages share by path. It is complete at once if a usable list is
   * stored; otherwise it has the settings first, and the files or an error follow.
   */
  async openModpack(path: string) {
    requireString(path)
    this.log(`Open modpack profile ${path}`)
    const sha1 = await this.#hash(path)
    // The file may have been replaced by another version, while a page still shows the old one.
    const isReplaced = this.#opened.has(path) && this.#opened.get(path) !== sha1
    this.#opened.set(path, sha1)
    if (isReplaced) await this.states.runUnwatched(path, async () => {})
    return this.states.registerOrGet<ModpackState>(`modpack-file://${path}`, async () => {
      // The lookup goes by content, so the list is found even if this path was never opened
      // before.
      const known = await this.resources.getMetadataByHash(sha1)
      const state = Object.assign(new ModpackState(), { modpackPath: path })
      if (known?.instance && !isOutdated(known)) {
        this.log(`Use cached modpack profile ${path}`)
        // A list can be stored without an upstream if the market was silent at that time. Only
        // then is the archive opened here, to ask again.
        const identity = getModpackUpstream(known, sha1) ? known : await this.#identify(path, sha1)
        const config = { ...known.instance.instance, upstream: identity && getModpackUpstream(identity, sha1) }
        // The stored zip addresses name the place where the file lay when it was listed, so they
        // are moved to the current path. No zip stays open in this case, so there is nothing to
        // dispose.
        return [Object.assign(state, { config, files: moveArchiveFiles(known.instance.files, path, sha1), ready: true }), () => {}]
      }

      const zip = await this.zips.open(path)
      try {
        const modpack = await this.#read(path, sha1, zip)
        // A known identity saves the request. Otherwise the page waits for the market, at most
        // MARKET_TIMEOUT.
        const identity = known && getModpackUpstream(known, sha1) ? known : await this.#askMarket(modpack)
        state.config = { ...getOptions(modpack), upstream: identity && getModpackUpstream(identity, sha1) } as Partial<Instance>
        // Not awaited, so that the page can show the settings while the markets are still asked
        // for the files. A failure ends up in the state, not here.
        void this.#listFiles(state, modpack)
        // Called when the modpack is opened again. Repeats a failed attempt.
        const retry = async () => {
          // Without an error the listing is done or still running, and a second one would only
          // repeat it.
          if (!state.error) return
          state.modpackError(undefined)
          await this.#listFiles(state, modpack)
        }
        // From here on the zip belongs to the state and is closed with it, as a retry reads it
        // again. Only if this point is not reached is it closed below.
        return [state, zip.dispose, retry]
      } catch (error) {
        zip.dispose()
        throw error
      }
    })
  }

  async findModpacks(paths: string[]) {
    const modpacks: string[] = []
    for (const path of paths) {
      requireString(path)
      // An mrpack is accepted by its name alone, while a zip can be anything and has to be opened.
      // The result keeps the order of the paths.
      if (/\.mrpack$/i.test(path) || (/\.zip$/i.test(path) && (await this.#hasManifest(path)))) modpacks.push(path)
    }
    return modpacks
  }

  async findWholeGames(paths: string[]) {
    const games: string[] = []
    for (const path of paths) {
      requireString(path)
      if (/\.zip$/i.test(path) && (await this.#hasVersion(path))) games.push(path)
    }
    return games
  }

  /**
   * Creates the instance from the pack and starts its installation. It resolves once the instance
   * exists, which is before its files are there.
   */
  async importModpack(path: string, iconUrl?: string, upstream?: InstanceUpstream): Promise<ImportedModpack> {
    requireString(path)
    this.log(`Import modpack ${path}`)
    const sha1 = await this.#hash(path)
    const zip = await this.zips.open(path)
    try {
      const modpack = await this.#read(path, sha1, zip)
      // Settings and files are both read before the instance is created, so a pack that cannot be
      // read leaves no empty instance behind.
      const options = getOptions(modpack)
      const files = await listModpackFiles(modpack, this.getPath())
      const { local } = await this.versions.getLocalVersions()
      const matched = findMatchedVersion(local, '', options.runtime)
      if (matched) this.log('Found matched version', matched.id)
      // An installed version that suits the runtime is reused. Only without one does the version
      // that the pack asks for count.
      const version = matched?.id ?? options.version
      // The upstream comes from the caller alone, as an import does not ask the market. Without
      // it, the instance has none.
      const source = upstream && withHash(upstream, sha1)
      const { instances } = await this.instances.getSharedInstancesState()
      const name = makeUniqueName(
        options.name,
        instances.map((instance) => instance.name),
      )
      // The fields after the spread must stay there, as they replace the manifest's own name,
      // version and icon.
      const instancePath = await this.instances.createInstance({ ...options, name, version, icon: iconUrl ?? options.icon, upstream: source })
      // Not awaited: the instance is in the list already, and shows which files are still missing.
      this.installer.installInstanceFiles({ kind: 'new-game', path: instancePath, files, upstream: source }).catch((error) => this.error(error as Error))
      return { instancePath, version, runtime: options.runtime }
    } finally {
      // The installation may still be running. It got the addresses of the files and not this zip,
      // so it does not depend on it.
      zip.dispose()
    }
  }

  /**
   * Downloads a pack only to store the list of its files under its address, and deletes it again.
   * An upstream that is no market modpack is passed over.
   */
  async learnFiles(upstream: InstanceUpstream) {
    const [uri, request] = [getModpackUri(upstream), toMarketRequest(upstream)]
    if (!uri || !request) return
    const market = await this.app.registry.get(kMarketProvider)
    await makeFolder(this.getPath('temp'))
    // Needs the parent folder to exist, hence the step before. The random ending keeps two
    // simultaneous downloads apart.
    const directory = await mkdtemp(this.getPath('temp', 'modpack-'))
    try {
      const [file] = await market.installFile({ ...request, directory })
      // The address is stored with the hash, so that the list can later be found without having
      // the file.
      await this.#use(file!.path, await this.#hash(file!.path), async (modpack) =>
        this.#storeFiles(modpack, await listModpackFiles(modpack, this.getPath()), [uri]),
      )
    } finally {
      await removeFolder(directory)
    }
  }

  async exportModpack(options: ExportModpackOptions) {
    requireObject(options)
    const { instancePath, destinationPath, gameVersion } = options
    // The list of instances may not be loaded yet, and then the search below would find nothing.
    await this.instances.initialize()
    const instance = this.instances.state.instances.find((each) => each.path === instancePath)
    if (!instance) throw new AnyError('InstanceNotFoundError', `There is no instance in ${instancePath} to export.`)
    const { local } = await this.versions.getLocalVersions()
    // Stays undefined if the version is not installed, and the export goes on without it.
    const version = local.find((each) => each.id === gameVersion)
    const [modrinth, curseforge] = await Promise.all([this.app.registry.get(ModrinthV2Client), this.app.registry.get(CurseforgeV1Client)])
    const { resources, worker } = this
    await exportModpack({ instance, version, modrinth, curseforge, resources, worker }, options, this.submit)
    this.log(`Exported ${instancePath} to ${destinationPath}`)
    this.app.shell.showItemInFolder(destinationPath)
  }

  async installModapckFromMarket(request: MarketRequest) {
    requireObject(request)
    const market = await this.app.registry.get(kMarketProvider)
    // Only downloads into the folder of modpacks. Making an instance of the file is a separate
    // call of importModpack.
    const installed = await market.installFile({ ...request, directory: this.getPath('modpacks') })
    return installed.map((file) => file.path)
  }

  async watchModpackFolder() {
    const folder = this.getPath('modpacks')
    await makeFolder(folder)
    return this.states.registerOrGet<ResourceState>('modpacks', async ({ doAsyncOperation }) => {
      const watcher = this.resources.watch(folder, 'modpacks', (job) => doAsyncOperation(job()))
      // The state is handed out only when the watcher is ready, so a page does not take a folder
      // that is still being read for an empty one.
      await watcher.ready
      return [watcher.state, watcher.dispose, watcher.revalidate]
    })
  }

  async removeModpack(path: string) {
    requireString(path)
    // Deletes only what lies directly in the folder of modpacks. The path is resolved first, so
    // modpacks/../a.zip counts as a file of the parent folder and is left alone. A file that is
    // already gone is no error.
    if (isSamePath(dirname(resolve(path)), this.getPath('modpacks'))) await unlink(path).catch(handleOnlyNotFound)
  }

  async showModpacksFolder() {
    const folder = this.getPath('modpacks')
    await makeFolder(folder)
    await this.app.shell.openDirectory(folder)
  }

  /**
   * A missing file fails in stat. A folder gets an exception of its own, as it has no content to
   * hash.
   */
  async #hash(path: string): Promise<string> {
    const stats = await stat(path)
    if (!stats.isFile()) {
      throw new ModpackException({ type: 'requireModpackAFile', path }, `Cannot import modpack ${path}, since it's not a file!`)
    }
    return getContentHash(path, this.resources, this.worker)
  }

  async #hasManifest(path: string): Promise<boolean> {
    try {
      const zip = await this.zips.open(path)
      const [, handler] = await findModpackHandler(this.#handlers.values(), zip.file, zip.entries).finally(zip.dispose)
      return !!handler
    } catch {
      // If the file is no readable archive, the code that imports it reports that.
      return false
    }
  }

  async #hasVersion(path: string): Promise<boolean> {
    const zip = await this.zips.open(path).catch(() => undefined)
    // The names are in memory already, so the zip can be closed before they are searched.
    zip?.dispose()
    // The backreference demands that the file has the name of its folder:
    // versions/1.20.1/1.20.1.json matches, also below minecraft or .minecraft, but
    // versions/1.20.1/a.json does not.
    return [...(zip?.entries.keys() ?? [])].some((name) => /^(?:\.?minecraft\/)?versions\/([^/]+)\/\1\.json$/.test(name))
  }

  async #read(path: string, sha1: string, { file, entries }: SharedZip): Promise<ReadModpack> {
    const [manifest, handler, errors] = await findModpackHandler(this.#handlers.values(), file, entries)
    // A handler may fail on its manifest while another one succeeds, so these errors are logged in
    // any case. If none succeeds, the first one tells the player why.
    for (const error of errors) this.error(error)
    if (!handler) throw new ModpackException({ type: 'invalidModpack', path }, errors[0]?.message ?? `${path} is no modpack.`)
    await this.#storeManifest(sha1, handler, manifest as object)
    return { path, sha1, entries, handler, manifest }
  }

  /** Stores the manifest, from which pages list downloaded modpacks, without its large list of files. */
  async #storeManifest(sha1: string, handler: ModpackHandler, manifest: object) {
    // The handler came out of this same map, so the search always finds its type.
    const [type] = [...this.#handlers].find(([, each]) => each === handler)!
    this.#seen.add(sha1)
    // The key is made from the type, such as modrinth-modpack, and #rememberManifest looks for the
    // same key.
    await this.resources.updateMetadata([{ hash: sha1, metadata: { [`${type}-modpack`]: { ...manifest, files: undefined } } }])
  }

  /** Reads the manifest of a downloaded file that the resource index does not know yet. */
  async #rememberManifest(sha1: string) {
    if (this.#seen.has(sha1)) return
    // Marked before the first await, so a second event for the same file does not open it too.
    this.#seen.add(sha1)
    const known = await this.resources.getMetadataByHash(sha1)
    if (known && [...this.#handlers.keys()].some((type) => known[`${type}-modpack`])) return
    const snapshot = await this.resources.getSnapshotByHash(sha1)
    if (!snapshot) return
    const zip = await this.zips.open(this.resources.getSnapshotPath(snapshot))
    try {
      const [manifest, handler] = await findModpackHandler(this.#handlers.values(), zip.file, zip.entries)
      // A file without a known manifest is passed over here, where #read would throw, as nobody
      // has asked for it.
      if (handler) await this.#storeManifest(sha1, handler, manifest as object)
    } finally {
      zip.dispose()
    }
  }

  /** Looks a known modpack up in its market again, as the market may not have answered before. */
  async #identify(path: string, sha1: string): Promise<ModpackIdentity | undefined> {
    return this.#use(path, sha1, (modpack) => this.#askMarket(modpack))
  }

  /**
   * Lends a read modpack to the given work. The zip is closed when the promise of the work
   * settles, so the work must not use it afterwards.
   */
  async #use<Result>(path: string, sha1: string, work: (modpack: ReadModpack) => Promise<Result>): Promise<Result> {
    const zip = await this.zips.open(path)
    try {
      // The await is needed: without it, the zip would be closed while the work is still reading.
      return await work(await this.#read(path, sha1, zip))
    } finally {
      zip.dispose()
    }
  }

  /** Asks the market which of its modpacks this is; undefined if the market does not know it, or does not answer in time. */
  async #askMarket({ path, sha1, handler }: ReadModpack): Promise<ModpackIdentity | undefined> {
    // Goes on after the timeout. A late answer is still stored, and the next opening finds it.
    const asking = (async () => {
      const identity = await handler.resolveModpackMarketMetadata?.(path, sha1)
      if (identity) await this.resources.updateMetadata([{ hash: sha1, metadata: identity }])
      return identity
    })().catch((cause) => {
      // A failed request counts like an unknown modpack, so a market that is down does not prevent
      // opening the file.
      this.error(new AnyError('ModpackInstallProfileError', 'Fail to update resource', { cause }))
      return undefined
    })
    // Whichever settles first decides. The timer is unreferenced, so it does not keep the process
    // alive after a quick answer.
    return Promise.race([asking, sleep(MARKET_TIMEOUT, undefined, { ref: false })])
  }

  async #storeFiles(modpack: ReadModpack, files: InstanceFile[], uris?: string[]) {
    // The mark tells isOutdated that this list has disabled mods under their right names. Without
    // it, a CurseForge pack would be read anew each time.
    await this.resources.updateMetadata([{ hash: modpack.sha1, uris, metadata: { instance: { instance: getOptions(modpack), files, knowsDisabled: true } } }])
  }

  async #listFiles(state: ModpackState, modpack: ReadModpack) {
    try {
      const files = await listModpackFiles(modpack, this.getPath())
      // The page gets the files before they are stored, so it does not wait for the index.
      state.modpackFiles(files)
      await this.#storeFiles(modpack, files)
    } catch (cause) {
      this.error(new AnyError('ModpackInstallProfileError', `Fail to list the files of ${modpack.path}`, { cause }))
      // If only the storing failed, the state is ready and keeps its files. An error is shown just
      // when there is no list.
      if (!state.ready) state.modpackError(await getSerializedError((await getNormalizeException(cause)) ?? cause))
    }
  }
}

/** Returns the settings for the instance of a modpack. Without a name in the manifest, the instance gets that of the file. */
function getOptions({ handler, manifest, path }: ReadModpack): ModpackInstanceConfig {
  try {
    const options = limitModpackConfig(handler.resolveInstanceOptions(manifest))
    // Thrown inside the try on purpose of the same treatment: a missing version and a handler that
    // fails on the manifest reach the player as the same exception.
    if (!options.runtime.minecraft) throw new TypeError('Its manifest names no version')
    // A name of blanks counts as none, so such a pack in /packs/Sky.zip becomes Sky.
    return { ...options, name: options.name?.trim() || basename(path, extname(path)) }
  } catch (cause) {
    throw new ModpackException({ type: 'invalidModpack', path }, `${basename(path)} does not say which version of the game it needs.`, { cause })
  }
}

/** Whether the stored list of a modpack's files is wrong, as an earlier version of the launcher has read it. */
const isOutdated = ({ instance, 'curseforge-modpack': manifest }: ResourceMetadata) =>
  !!instance?.files.some(isGarbled) || (!!manifest && !instance?.knowsDisabled)

/** Whether a stored path has wrong letters, such as box-drawing characters. Earlier versions misread the encoding of some archives. */
const isGarbled = ({ path }: InstanceFile) => /[\u2500-\u259f]/.test(path)

/**
 * Gives undefined for an upstream that is not a modpack of one of the two markets, and learnFiles
 * then stops.
 */
function toMarketRequest(upstream: InstanceUpstream): MarketRequest | undefined {
  if (upstream.type === 'modrinth-modpack') return { market: MarketType.Modrinth, version: { versionId: upstream.versionId } }
  return upstream.type === 'curseforge-modpack' ? { market: MarketType.CurseForge, file: { fileId: upstream.fileId } } : undefined
}

/**
 * Only the two market types carry a hash of the file. Another upstream is returned unchanged.
 */
const withHash = (upstream: InstanceUpstream, sha1: string): InstanceUpstream =>
  upstream.type === 'modrinth-modpack' || upstream.type === 'curseforge-modpack' ? { ...upstream, sha1 } : upstream
