/*
 * Installs the game, its libraries and assets, and loaders such as Forge, Fabric or OptiFine, and
 * keeps the version list in step. Most public methods take locks through a decorator, build a task
 * with fresh options, run it through #submit and then refresh the version they wrote. The private
 * install methods take no locks, so that reinstall and installByProfile can chain them under locks
 * that they already hold. Running tasks are kept in a shared set, from which paused ones are
 * cancelled when other work waits for the files.
 */
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { Asset } from '#shared/services/DiagnoseService'
import type {
  FabricInstallOptions,
  ForgeInstallOptions,
  InstallByProfileOptions,
  InstallServiceMethods,
  LabyModManifest,
  LiteloaderVersion,
  MinecraftVersionEntry,
  NeoForgedInstallOptions,
  OptifineInstallOptions,
  OptifineVersion,
  QuiltInstallOptions,
} from '#shared/services/InstallService'
import { InstallServiceKey } from '#shared/services/keys'
import type { Settings } from '#shared/state/Settings'
import {
  filterOptifineVersion,
  findNeoForgedVersion,
  isFabricLoaderLibrary,
  isForgeLibrary,
  isOptifineLibrary,
  splitOptifineVersion,
} from '#shared/versions/loaderVersions'
import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LibraryEntry } from '#shared/versions/VersionManifest'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../core/services/Lock.ts'
import { Singleton } from '../../core/services/Singleton.ts'
import { CANCEL_TIMEOUT, CancelledError, type BaseTask } from '../../core/tasks/BaseTask.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { createSteadyFetch } from '../../network/download/createSteadyFetch.ts'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { createMetadataReader, getInstallMirrors, shouldOverrideApiSet } from '../../network/download/mirrors.ts'
import { kGFW, type GFW } from '../../network/GFW.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { JavaService } from '../java/JavaService.ts'
import { resolveLibrary } from '../versions/libraries.ts'
import { LockKey } from '../versions/LockKey.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { VersionService } from '../versions/VersionService.ts'
import { getLoaderOfProfile } from './forge/forgeVersions.ts'
import { getForgeInstallOptions } from './forge/getForgeInstallOptions.ts'
import { installByProfileTask } from './forge/installByProfile.ts'
import { writeUnfinishedProfile } from './forge/installedProfile.ts'
import { installForgeTask, installNeoForgedTask } from './forge/installForge.ts'
import { installAssetsTask, installResolvedAssetsTask } from './installAssets.ts'
import type { InstallerOptions } from './InstallerOptions.ts'
import { getFabricVersionId, getQuiltVersionId, installFabric, installQuiltVersion } from './installFabric.ts'
import { installGameTask } from './installGame.ts'
import { installLabyMod4Task } from './installLabyMod.ts'
import { installLibrariesTask, installResolvedLibrariesTask } from './installLibraries.ts'
import { getLiteloaderVersionId, installLiteloaderTask } from './installLiteloader.ts'
import { InstallJarTask, InstallJsonTask, installVersionTask } from './installVersion.ts'
import { getOptifineSources } from './optifine/DownloadOptifineTask.ts'
import { installOptifineTask } from './optifine/installOptifine.ts'
import { installOptifineModTask } from './optifine/installOptifineMod.ts'

/**
 * A new public method that writes to a version, the libraries or the assets has to declare the
 * matching lock keys itself, because neither #submit nor the private install methods take any.
 * Failures reach the caller unless the work is wrapped in #try.
 */
@ExposeServiceKey(InstallServiceKey)
export class InstallService extends AbstractService implements InstallServiceMethods {
  /**
   * Tasks between their submission and their end. #submit adds and removes them, and
   * #cancelPausedInstalls searches them for paused ones.
   */
  readonly #installs = new Set<BaseTask<any>>()
  readonly #fetch: typeof fetch

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(VersionService) readonly versions: VersionService,
    @Inject(JavaService) private readonly javas: JavaService,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kGFW) private readonly network: GFW,
    @Inject(kSettings) private readonly settings: Settings,
    @Inject(kDownloadOptions) private readonly downloadOptions: DownloadOptions,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(app)
    // The arrow function looks up app.fetch at each request and calls it on the app, so the method
    // keeps its receiver.
    this.#fetch = createSteadyFetch((...request) => app.fetch(...request), downloadOptions.dispatcher)
    // Field initializers run as soon as super returns, so the handler already exists here. It
    // covers installs that were paused before the other work began to wait; onPaused in #submit
    // covers the opposite order.
    this.mutex.on('wait', this.#cancelPausedInstalls)
  }

  /**
   * The key function gets the arguments of the call, so the lock can depend on the id that is
   * about to be installed.
   */
  @Lock((entry: MinecraftVersionEntry) => LockKey.version(entry.id))
  async installMinecraft(entry: MinecraftVersionEntry, side: LaunchSide = 'client') {
    const { id } = entry
    // Start the download threads early: libraries and assets are installed right after this.
    this.downloadOptions.threads?.prepare()
    const install = installVersionTask(entry, this.getPath(), { ...this.#getOptions(), side })
    // For a client, a failed download is only logged, so this resolves and the refresh below still
    // runs. For a server, the error leaves the method here and the refresh is skipped.
    await this.#try(`An error ocurred during download version ${id}`, () => this.#submit(install, 'installVersion', id), side)
    await this.#refresh(id, side)
  }

  /**
   * One task covers the whole game here, so the shared libraries and assets are locked together
   * with the version.
   */
  @Lock(({ id }: MinecraftVersionEntry) => [LockKey.version(id), LockKey.assets, LockKey.libraries])
  async installGame(entry: MinecraftVersionEntry) {
    const { id } = entry
    this.downloadOptions.threads?.prepare()
    try {
      // Without #try, a failure reaches the caller, unlike in installMinecraft with a client.
      await this.#submit(installGameTask(entry, this.getPath(), this.#getOptions()), 'installVersion', id)
    } finally {
      // Refresh the list also after a failure: it then contains the version, and the user can install its missing files later.
      await this.#refresh(id)
    }
  }

  /**
   * The jar may belong to a parent version, so the whole inheritance chain is locked and not just
   * the given id.
   */
  @Lock(getChainKeys)
  async installMinecraftJar(version: string, side: LaunchSide = 'client') {
    // This is outside #try: if the version cannot be resolved, the call rejects for a client too.
    const resolved = await this.versions.resolveLocalVersion(version)
    await this.#try(
      `An error ocurred during download server version ${version}`,
      () => this.#submit(new InstallJarTask(resolved, { ...this.#getOptions(), side }), 'installVersion.jar', version),
      side,
    )
  }

  @Lock(LockKey.assets)
  async installAssets(assets: Asset[], version: string, force = false) {
    // Here and in installLibraries, force is passed on as skipPrevalidate, so by default the
    // prevalidation stays on.
    const options = { ...this.#getOptions(), skipPrevalidate: force }
    await this.#submit(installResolvedAssetsTask(assets, this.getPath(), options), 'installAssets', version)
  }

  @Lock((version: string) => [LockKey.version(version), LockKey.assets])
  async installAssetsForVersion(version: string, fallbackVersions: MinecraftVersionEntry[] = []) {
    await this.#try(`An error ocurred during assets for ${version}:`, async () => {
      // Resolving happens inside #try, so even a version that cannot be read leads only to a
      // warning and not to a rejected call.
      const resolved = await this.versions.resolveLocalVersion(version)
      // If no fallback entry matches, #borrowAssetIndex returns the version as it is, still
      // without an index.
      const complete = resolved.assetIndex ? resolved : await this.#borrowAssetIndex(resolved, fallbackVersions)
      this.log(`Install assets for ${version}:`)
      await this.#installAllAssets(complete, version)
    })
  }

  @Lock(LockKey.libraries)
  async installLibraries(libraries: (LibraryEntry | ResolvedLibrary)[], version: string, force = false) {
    // Entries with a "download" property are already resolved and are kept. The others are raw
    // manifest entries, for which resolveLibrary may return undefined; the next step drops those.
    const resolved = libraries.map((library) => ('download' in library ? library : resolveLibrary(library)))
    const wanted = resolved.filter((library) => library !== undefined)
    const install = installResolvedLibrariesTask(wanted, this.getPath(), { ...this.#getOptions(), skipPrevalidate: force })
    await this.#try('An error ocurred during install libraries:', () => this.#submit(install, 'installLibraries', version))
  }

  /**
   * Unlike installLibraries and installAssetsForVersion, this lets failures reach the caller.
   */
  @Lock((version: string) => [LockKey.version(version), LockKey.assets, LockKey.libraries])
  async installDependencies(version: string, side: LaunchSide = 'client') {
    // A client gets libraries and assets. The server path below installs libraries only.
    if (side === 'client') return this.#installAllDependencies(await this.versions.resolveLocalVersion(version), version)
    const server = await this.versions.resolveServerVersion(version)
    // A server whose version file lists no libraries uses those of the client's version.
    const { libraries } = server.libraries.length > 0 ? server : await this.versions.resolveLocalVersion(version)
    const install = installResolvedLibrariesTask(libraries, this.getPath(), this.#getOptions())
    await this.#submit(install, 'installLibraries', version)
  }

  /**
   * Singleton is the outer decorator, so it handles a repeated call for the same version before
   * that call asks for locks.
   */
  @Singleton((version: string) => version)
  @Lock(function (this: InstallService, version: string) {
    // A normal function is needed instead of an arrow function, because getChainKeys reads the
    // version list through "this". For a version "a" that inherits from "1.20.1", the keys are
    // those of "a", "1.20.1", the assets and the libraries.
    return [...getChainKeys.call(this, version), LockKey.assets, LockKey.libraries]
  })
  async reinstall(version: string) {
    // Which loaders to install again is read from this first state, before any installer below
    // changes the version files.
    const resolved = await this.versions.resolveLocalVersion(version)
    const { minecraftVersion: minecraft, libraries, inheritances, downloads } = resolved
    // If another launcher's version file contains everything of the game's own, with the URL of its jar, only the jar is installed.
    const install =
      inheritances.includes(minecraft) || !downloads.client
        ? installVersionTask({ id: minecraft, url: '' }, this.getPath(), this.#getOptions())
        : new InstallJarTask(resolved, this.#getOptions())
    // The game comes first and a failure ends the whole reinstall, so no loader is installed on
    // top of an incomplete game.
    await this.#submit<unknown>(install, 'installVersion', minecraft)

    // Files that an installer generates cannot be downloaded, so the installers run again.
    const neoForged = findNeoForgedVersion(minecraft, resolved)
    const forge = libraries.find(isForgeLibrary)
    const fabric = libraries.find(isFabricLoaderLibrary)
    let base: string | undefined
    // NeoForged is checked first and excludes Forge, so at most one of the two installers runs.
    if (neoForged) base = await this.#installNeoForged({ minecraft, version: neoForged })
    else if (forge) base = await this.#installForge({ mcversion: minecraft, version: forge.version })
    // Fabric replaces an earlier base. If a version has both Forge and Fabric libraries, OptiFine
    // below inherits from the Fabric version.
    if (fabric) base = await this.#installFabric({ minecraft, loader: fabric.version })
    const optifine = filterOptifineVersion(libraries.find(isOptifineLibrary)?.version)
    // OptiFine runs last because it needs the id of the loader's version as its parent. With no
    // loader, base is undefined and it is installed directly on the game.
    if (optifine) await this.#installOptifine({ mcversion: minecraft, ...splitOptifineVersion(optifine), inheritFrom: base })

    // The version is resolved again because the installers may have rewritten its files; the
    // libraries found at the start could be outdated.
    await this.#installAllDependencies(await this.versions.resolveLocalVersion(version), version)
  }

  @Lock(({ mcversion }: ForgeInstallOptions) => LockKey.version(mcversion))
  async installForge(options: ForgeInstallOptions) {
    // The public method adds only the lock. The work is in the private method, which reinstall and
    // installByProfile call under their own locks.
    return this.#installForge(options)
  }

  @Lock(({ minecraft }: NeoForgedInstallOptions) => LockKey.version(minecraft))
  async installNeoForged(options: NeoForgedInstallOptions) {
    return this.#installNeoForged(options)
  }

  /**
   * Both ids stay locked during the fallback below as well, since the private install methods that
   * it calls take no locks.
   */
  @Lock(({ profile }: InstallByProfileOptions) => [LockKey.version(profile.minecraft), LockKey.version(profile.version)])
  async installByProfile({ profile, version = profile.version, side, java }: InstallByProfileOptions) {
    const { minecraft } = profile
    // The options come before the mark: if the Java runtimes cannot be read, the profile has not
    // been touched yet.
    const options = await this.#getForgeOptions(minecraft, side, java)
    // Mark the install as unfinished, as an interrupted repair leaves incomplete files as well.
    await writeUnfinishedProfile(new MinecraftFolder(this.getPath()), profile, side ?? 'client')
    try {
      await this.#submit(installByProfileTask(profile, this.getPath(), options), 'installForge', version)
      await this.#refresh(profile.version, side)
    } catch (error) {
      // A cancelled repair must end here; otherwise, cancelling would start a complete new
      // install.
      if (error instanceof CancelledError) throw error
      this.warn(`Fail to install ${version} by its profile. It is installed anew.`, error)
      // The loader's version comes from the profile, because "version" may be a name that the
      // caller chose for the task and the log.
      const { isNeoForged, version: loader } = getLoaderOfProfile(profile)
      if (isNeoForged) await this.#installNeoForged({ minecraft, version: loader, side, java })
      else await this.#installForge({ mcversion: minecraft, version: loader, side, java })
    }
  }

  @Lock(({ mcversion }: OptifineInstallOptions) => LockKey.version(mcversion))
  async installOptifine(options: OptifineInstallOptions) {
    return this.#installOptifine(options)
  }

  /**
   * Unlike installOptifine, this takes no lock and refreshes no version. Everything except
   * instancePath describes the OptiFine version: type "HD_U" and patch "I6" give the task the
   * version "HD_U_I6".
   */
  async installOptifineAsMod({ instancePath, ...version }: OptifineVersion & { instancePath: string }) {
    const folder = new MinecraftFolder(this.getPath())
    const install = installOptifineModTask(version, this.#getOptifineSources(version), folder, instancePath, this.#getOptions())
    await this.#submit(install, 'installOptifine', `${version.type}_${version.patch}`)
  }

  @Lock(({ minecraftVersion }: { minecraftVersion: string }) => LockKey.version(minecraftVersion))
  async installLabyModVersion({ manifest, minecraftVersion }: { manifest: LabyModManifest; minecraftVersion: string }) {
    const install = installLabyMod4Task(manifest, minecraftVersion, this.getPath(), this.#getOptions())
    // The id of the new version is known only from the task's result, so the lock above uses the
    // Minecraft version instead.
    const id = await this.#submit(install, 'installLabyMod', manifest.labyModVersion)
    await this.#refresh(id)
    return id
  }

  /**
   * The id follows from the game and loader versions, so it can be locked before the install. Two
   * different loader versions for one game have different keys.
   */
  @Lock(({ minecraft, loader }: FabricInstallOptions) => LockKey.version(getFabricVersionId(minecraft, loader)))
  async installFabric(options: FabricInstallOptions) {
    return this.#installFabric(options)
  }

  @Lock(({ minecraftVersion, version }: QuiltInstallOptions) => LockKey.version(getQuiltVersionId(minecraftVersion, version)))
  async installQuilt(options: QuiltInstallOptions) {
    // This is awaited directly and not submitted as a task, so it is not among the installs that
    // are cancelled while paused. "minecraft" is the path of the game folder, while the game's
    // version is in options.minecraftVersion.
    const id = await installQuiltVersion({
      ...options,
      minecraft: this.getPath(),
      read: createMetadataReader(this.#fetch, this.settings, '/quilt-meta'),
    })
    await this.#refresh(id, options.side)
    return id
  }

  @Lock((version: LiteloaderVersion) => LockKey.version(getLiteloaderVersionId(version)))
  async installLiteloader(version: LiteloaderVersion) {
    await this.#try(`An error ocurred during install liteloader ${version.version}`, () => this.submit(installLiteloaderTask(version, this.getPath())))
    // The id is computed from the version and not taken from the task, so the refresh also runs
    // after a failure that #try has logged.
    await this.#refresh(getLiteloaderVersionId(version))
  }

  async #installForge({ mcversion, version, installer, side = 'client', java }: ForgeInstallOptions) {
    this.log(`Start to install ${side} forge ${version} on ${mcversion}`)
    const options = await this.#getForgeOptions(mcversion, side, java)
    const install = installForgeTask({ mcversion, version, installer }, this.getPath(), options)
    const id = await this.#submit(install, 'installForge', version)
    this.log(`Success to install ${side} forge ${version} on ${mcversion}`)
    // The refresh precedes the return, so reinstall can use the returned id as the parent for
    // OptiFine.
    await this.#refresh(id, side)
    return id
  }

  async #installNeoForged({ minecraft, version, side, java }: NeoForgedInstallOptions) {
    this.log(`Start to install neoforge ${version} on ${minecraft}`)
    const options = await this.#getForgeOptions(minecraft, side, java)
    const id = await this.#submit(installNeoForgedTask(minecraft, version, this.getPath(), options), 'installForge', version)
    this.log(`Success to install neoforge ${version} on ${minecraft}`)
    await this.#refresh(id, side)
    return id
  }

  async #installOptifine({ inheritFrom, java, ...version }: OptifineInstallOptions) {
    const { mcversion, type, patch } = version
    // A parent that is the game itself counts as none. With mcversion "1.20.1" and inheritFrom
    // "1.20.1", parent is undefined and the log says "optifine 1.20.1_HD_U_I6 on 1.20.1"; with the
    // id of a loader's version, that id is passed on and logged.
    const parent = inheritFrom === mcversion ? undefined : inheritFrom
    const what = `optifine ${mcversion}_${type}_${patch} on ${parent ?? mcversion}`
    this.log(`Install ${what}`)
    const options = await this.#getForgeOptions(mcversion, 'client', java)
    const install = installOptifineTask({ version, sources: this.#getOptifineSources(version), inheritFrom: parent }, this.getPath(), options)
    const id = await this.#submit(install, 'installOptifine', `${type}_${patch}`)
    this.log(`Succeed to install ${what}. ${id}`)
    await this.#refresh(id)
    return id
  }

  #getOptifineSources(version: OptifineVersion) {
    return getOptifineSources(version, shouldOverrideApiSet(this.settings, this.network.inside), this.#fetch)
  }

  async #getForgeOptions(minecraft: string, side?: LaunchSide, java?: string): Promise<InstallerOptions> {
    // The Java list is read for each install, so a runtime that was added in the meantime is
    // available to the installer.
    const { all: javas } = await this.javas.getJavaState()
    const tools = { folder: new MinecraftFolder(this.getPath()), settings: this.settings, inside: this.network.inside, javas }
    return getForgeInstallOptions(tools, { ...this.#getOptions(), side }, minecraft, java)
  }

  async #installFabric({ minecraft, loader, yarn, side }: FabricInstallOptions) {
    this.log(`Start to install fabric: yarn ${yarn}, loader ${loader}.`)
    try {
      const id = await installFabric({
        minecraft: this.getPath(),
        minecraftVersion: minecraft,
        version: loader,
        side,
        read: createMetadataReader(this.#fetch, this.settings, '/fabric-meta'),
      })
      this.log(`Success to install fabric: yarn ${yarn}, loader ${loader}. The new version is ${id}`)
      await this.#refresh(id, side)
      return id
    } catch (error) {
      // The error is logged and then thrown again, in contrast to #try: reinstall must not
      // continue with a missing base. "yarn" appears only in the log messages.
      this.warn(`An error ocurred during install fabric yarn-${yarn}, loader-${loader}`, error)
      throw error
    }
  }

  async #installAllDependencies(version: ResolvedVersion, id: string) {
    // Libraries and assets are separate tasks with separate names. If the libraries fail, the
    // assets are not started.
    await this.#submit(installLibrariesTask(version, this.#getOptions()), 'installLibraries', id)
    await this.#installAllAssets(version, id)
  }

  async #installAllAssets(version: ResolvedVersion, id: string) {
    await this.#submit(installAssetsTask(version, this.#getOptions()), 'installAssets', id)
  }

  /** Version files of other launchers may lack an asset index. The game's own file for the same version has one. */
  async #borrowAssetIndex(version: ResolvedVersion, entries: MinecraftVersionEntry[]): Promise<ResolvedVersion> {
    const { minecraftVersion, assets } = version
    // The exact game version wins over the name of the assets, wherever the entries stand in the
    // list. With minecraftVersion "1.12.2" and assets "1.12", the entry "1.12.2" is used if
    // present, otherwise "1.12".
    const entry = entries.find(({ id }) => id === minecraftVersion) ?? entries.find(({ id }) => id === assets)
    if (!entry) return version
    const { id } = entry
    // Only if the source version cannot be resolved locally is its version file installed and
    // resolved again. A second failure goes to #try in installAssetsForVersion, which logs it.
    const source = await this.versions.resolveLocalVersion(id).catch(async () => {
      const install = new InstallJsonTask(entry, new MinecraftFolder(this.getPath()), this.#getOptions())
      await this.#submit(install, 'installVersion', id)
      return this.versions.resolveLocalVersion(id)
    })
    // The result is a copy, so the resolved version stays unchanged. Its own assets name is kept
    // unless it is missing or empty.
    return { ...version, assetIndex: source.assetIndex, assets: assets || source.assets }
  }

  #getOptions(): InstallerOptions {
    // Mirrors are chosen anew for each call, so changed settings apply to the next install. They
    // are spread after the download options and replace properties of the same name.
    const mirrors = getInstallMirrors(this.settings, this.network.inside)
    return { ...this.downloadOptions, ...mirrors, fetch: this.#fetch, warn: this.warn }
  }

  /** Submits the task of an install. Pages find the task by this name and version. */
  async #submit<Result>(install: BaseTask<Result>, name: string, version: string): Promise<Result> {
    // The handler is set before the task is submitted, so that an early pause is noticed too.
    install.onPaused = this.#cancelPausedInstalls
    this.#installs.add(install)
    try {
      // The await is needed: without it, the finally block would remove the task while it is still
      // running, and a pause could no longer lead to its cancellation.
      return await this.submit(install.setName(name, { id: version, version }))
    } finally {
      this.#installs.delete(install)
    }
  }

  /** Cancels paused installs when other work waits for their locks. The next install reuses the files that are finished. */
  readonly #cancelPausedInstalls = () => {
    // Waiting for locks of other kinds leaves paused installs alone, since cancelling them would
    // not free anything for that work.
    if (!this.mutex.awaited.some((key) => /^(versions|libraries|assets)\b/.test(key))) return
    // All paused installs are cancelled, without a check of which one holds the awaited lock.
    // Nothing waits for the cancellation here, as this runs as an event handler.
    for (const install of this.#installs) if (install.isPaused) void install.cancel(CANCEL_TIMEOUT)
  }

  /**
   * Runs a step of an install. A failure is only logged, except for a server, as nothing checks a server's files later. Cancelling
   * ends all steps.
   */
  async #try(message: string, work: () => Promise<unknown>, side: LaunchSide = 'client') {
    try {
      await work()
    } catch (error) {
      if (error instanceof CancelledError || side === 'server') throw error
      this.warn(message, error)
    }
  }

  /** Updates the list of versions before an install returns, so that its caller finds the new version there. */
  async #refresh(id: string, side: LaunchSide = 'client') {
    await (side === 'server' ? this.versions.refreshServerVersion(id) : this.versions.refreshVersion(id))
  }
}

/** Locks of a version and of all versions that it inherits from: the game's jar is in the folder of one of these. */
function getChainKeys(this: InstallService, version: string): string[] {
  // A version that is not in the local list has no header, so only its own key is returned. The
  // set removes duplicates: "a" with the inheritances "a" and "1.20.1" gives two keys, not three.
  const header = this.versions.state.local.find(({ id }) => id === version)
  return [...new Set([version, ...(header?.inheritances ?? [])])].map(LockKey.version)
}
