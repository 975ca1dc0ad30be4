import { AnyError } from '#shared/exceptions/AnyError'
import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { Asset } from '#shared/services/DiagnoseService'
import type {
  FabricInstallOptions,
  InstallServiceMethods,
  LiteloaderVersion,
  MinecraftVersionEntry,
  QuiltInstallOptions,
} from '#shared/services/InstallService'
import { InstallServiceKey } from '#shared/services/keys'
import type { Settings } from '#shared/state/Settings'
import { isFabricLoaderLibrary, isForgeLibrary } from '#shared/versions/loaderVersions'
import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LibraryEntry } from '#shared/versions/VersionManifest'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../core/services/Lock.ts'
import { CancelledError, type BaseTask } from '../../core/tasks/BaseTask.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { createMetadataFetch, getInstallMirrors } from '../../network/download/mirrors.ts'
import { kGFW, type GFW } from '../../network/GFW.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { resolveLibrary } from '../versions/libraries.ts'
import { LockKey } from '../versions/LockKey.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { Version } from '../versions/Version.ts'
import { VersionService } from '../versions/VersionService.ts'
import { installAssetsTask, installResolvedAssetsTask } from './installAssets.ts'
import type { InstallerOptions } from './InstallerOptions.ts'
import { getFabricVersionId, getQuiltVersionId, installFabric, installQuiltVersion } from './installFabric.ts'
import { installLibrariesTask, installResolvedLibrariesTask } from './installLibraries.ts'
import { getLiteloaderVersionId, installLiteloaderTask } from './installLiteloader.ts'
import { InstallJarTask, InstallJsonTask, installVersionTask } from './installVersion.ts'

/** The methods for Forge, NeoForge, OptiFine and LabyMod go below those for Fabric and Quilt. */
type LaterMethods =
  | 'installForge'
  | 'installNeoForged'
  | 'installByProfile'
  | 'installOptifine'
  | 'installOptifineAsMod'
  | 'installLabyModVersion'

@ExposeServiceKey(InstallServiceKey)
export class InstallService extends AbstractService implements Omit<InstallServiceMethods, LaterMethods> {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(VersionService) readonly versions: VersionService,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kGFW) private readonly network: GFW,
    @Inject(kSettings) private readonly settings: Settings,
    @Inject(kDownloadOptions) private readonly downloadOptions: DownloadOptions,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(app)
  }

  @Lock((entry: MinecraftVersionEntry) => LockKey.version(entry.id))
  async installMinecraft(entry: MinecraftVersionEntry, side: LaunchSide = 'client') {
    const { id } = entry
    const install = installVersionTask(entry, this.getPath(), { ...this.#getOptions(), side })
    await this.#try(`An error ocurred during download version ${id}`, () => this.#submit(install, 'installVersion', id))
    await this.#refresh(id, side)
  }

  @Lock(getChainKeys)
  async installMinecraftJar(version: string, side: LaunchSide = 'client') {
    const resolved = await this.versions.resolveLocalVersion(version)
    await this.#try(`An error ocurred during download server version ${version}`, () =>
      this.#submit(new InstallJarTask(resolved, { ...this.#getOptions(), side }), 'installVersion.jar', version),
    )
  }

  @Lock(LockKey.assets)
  async installAssets(assets: Asset[], version: string, force = false) {
    const options = { ...this.#getOptions(), skipPrevalidate: force }
    await this.#submit(installResolvedAssetsTask(assets, this.getPath(), options), 'installAssets', version)
  }

  @Lock((version: string) => [LockKey.version(version), LockKey.assets])
  async installAssetsForVersion(version: string, fallbackVersions: MinecraftVersionEntry[] = []) {
    await this.#try(`An error ocurred during assets for ${version}:`, async () => {
      const resolved = await Version.parse(this.getPath(), version)
      const complete = resolved.assetIndex ? resolved : await this.#borrowAssetIndex(resolved, fallbackVersions)
      this.log(`Install assets for ${version}:`)
      await this.#installAllAssets(complete, version)
    })
  }

  @Lock(LockKey.libraries)
  async installLibraries(libraries: (LibraryEntry | ResolvedLibrary)[], version: string, force = false) {
    const resolved = libraries.map((library) => ('download' in library ? library : resolveLibrary(library)))
    const wanted = resolved.filter((library) => library !== undefined)
    const install = installResolvedLibrariesTask(wanted, this.getPath(), { ...this.#getOptions(), skipPrevalidate: force })
    await this.#try('An error ocurred during install libraries:', () => this.#submit(install, 'installLibraries', version))
  }

  @Lock((version: string) => [LockKey.version(version), LockKey.assets, LockKey.libraries])
  async installDependencies(version: string, side: LaunchSide = 'client') {
    if (side === 'client') return this.#installAllDependencies(await Version.parse(this.getPath(), version), version)
    const server = await this.versions.resolveServerVersion(version)
    // The plain server names none.
    const { libraries } = server.libraries.length > 0 ? server : await this.versions.resolveLocalVersion(version)
    const install = installResolvedLibrariesTask(libraries, this.getPath(), this.#getOptions())
    await this.#submit(install, 'installLibraries', version)
  }

  @Lock(function (this: InstallService, version: string) {
    return [...getChainKeys.call(this, version), LockKey.assets, LockKey.libraries]
  })
  async reinstall(version: string) {
    const resolved = await this.versions.resolveLocalVersion(version)
    const { minecraftVersion: minecraft, libraries } = resolved
    if (libraries.some(isForgeLibrary)) {
      throw new AnyError('ReinstallError', `Cannot reinstall ${version}: this launcher cannot install Forge yet. Nothing was changed.`)
    }
    const install = installVersionTask({ id: minecraft, url: '' }, this.getPath(), this.#getOptions())
    await this.#submit(install, 'installVersion', minecraft)
    const fabric = libraries.find(isFabricLoaderLibrary)
    if (fabric) await this.#installFabric({ minecraft, loader: fabric.version })
    await this.#installAllDependencies(resolved, version)
  }

  @Lock(({ minecraft, loader }: FabricInstallOptions) => LockKey.version(getFabricVersionId(minecraft, loader)))
  async installFabric(options: FabricInstallOptions) {
    return this.#installFabric(options)
  }

  @Lock(({ minecraftVersion, version }: QuiltInstallOptions) => LockKey.version(getQuiltVersionId(minecraftVersion, version)))
  async installQuilt(options: QuiltInstallOptions) {
    const id = await installQuiltVersion({
      ...options,
      minecraft: this.getPath(),
      fetch: createMetadataFetch(this.app.fetch, this.settings, '/quilt-meta'),
    })
    await this.#refresh(id, options.side)
    return id
  }

  @Lock((version: LiteloaderVersion) => LockKey.version(getLiteloaderVersionId(version)))
  async installLiteloader(version: LiteloaderVersion) {
    await this.#try(`An error ocurred during install liteloader ${version.version}`, () =>
      this.submit(installLiteloaderTask(version, this.getPath())),
    )
    await this.#refresh(getLiteloaderVersionId(version))
  }

  async #installFabric({ minecraft, loader, yarn, side }: FabricInstallOptions) {
    this.log(`Start to install fabric: yarn ${yarn}, loader ${loader}.`)
    try {
      const id = await installFabric({
        minecraft: this.getPath(),
        minecraftVersion: minecraft,
        version: loader,
        side,
        fetch: createMetadataFetch(this.app.fetch, this.settings, '/fabric-meta'),
      })
      this.log(`Success to install fabric: yarn ${yarn}, loader ${loader}. The new version is ${id}`)
      await this.#refresh(id, side)
      return id
    } catch (error) {
      this.warn(`An error ocurred during install fabric yarn-${yarn}, loader-${loader}`, error)
      throw error
    }
  }

  async #installAllDependencies(version: ResolvedVersion, id: string) {
    await this.#submit(installLibrariesTask(version, this.#getOptions()), 'installLibraries', id)
    await this.#installAllAssets(version, id)
  }

  async #installAllAssets(version: ResolvedVersion, id: string) {
    await this.#submit(installAssetsTask(version, this.#getOptions()), 'installAssets', id)
  }

  /** Version files of other launchers may name no list of assets; the game's own file for the same version does. */
  async #borrowAssetIndex(version: ResolvedVersion, entries: MinecraftVersionEntry[]): Promise<ResolvedVersion> {
    const { minecraftVersion, assets } = version
    const entry = entries.find(({ id }) => id === minecraftVersion) ?? entries.find(({ id }) => id === assets)
    if (!entry) return version
    const { id } = entry
    const source = await this.versions.resolveLocalVersion(id).catch(async () => {
      const install = new InstallJsonTask(entry, new MinecraftFolder(this.getPath()), this.#getOptions())
      await this.#submit(install, 'installVersion', id)
      return this.versions.resolveLocalVersion(id)
    })
    return { ...version, assetIndex: source.assetIndex, assets: assets || source.assets }
  }

  /** Follows the settings as they are now. */
  #getOptions(): InstallerOptions {
    return { ...this.downloadOptions, ...getInstallMirrors(this.settings, this.network.inside) }
  }

  /** Shows an install to the user under the name and the version by which pages look for it. */
  #submit<Result>(install: BaseTask<Result>, name: string, version: string): Promise<Result> {
    return this.submit(install.setName(name, { id: version, version }))
  }

  /** For work whose failure shows at its task alone. Only who cancels it must be heard: they do not want the next step. */
  async #try(message: string, work: () => Promise<unknown>) {
    try {
      await work()
    } catch (error) {
      if (error instanceof CancelledError) throw error
      this.warn(message, error)
    }
  }

  /** Whoever asked for a version finds it in the list as soon as it is installed. */
  async #refresh(id: string, side: LaunchSide = 'client') {
    await (side === 'server' ? this.versions.refreshServerVersion(id) : this.versions.refreshVersion(id))
  }
}

/** The locks of a version and of those it builds on, since the game's jar lies with the game's own version. */
function getChainKeys(this: InstallService, version: string): string[] {
  const header = this.versions.state.local.find(({ id }) => id === version)
  return [...new Set([version, ...(header?.inheritances ?? [])])].map(LockKey.version)
}
