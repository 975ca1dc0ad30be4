import { join, relative, sep } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { AnyError } from '#shared/exceptions/AnyError'
import type { JavaRecord } from '#shared/java/JavaRecord'
import { JavaSchema } from '#shared/schemas/java'
import { JavaPathState, type JavaServiceMethods } from '#shared/services/JavaService'
import { JavaServiceKey } from '#shared/services/keys'
import { JavaState } from '#shared/state/JavaState'
import type { Settings } from '#shared/state/Settings'
import type { SharedState } from '#shared/state/StateClass'
import type { JavaVersion } from '#shared/versions/ResolvedVersion'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { kFlights, type Flights } from '../../core/registry/flights.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../core/services/Lock.ts'
import { requireString } from '../../core/services/requireArgument.ts'
import { Singleton } from '../../core/services/Singleton.ts'
import { StatefulService } from '../../core/services/StatefulService.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { findMoved } from '../../files/movedGames.ts'
import { readdirIfPresent } from '../../files/presence.ts'
import { isInside, resolveInside } from '../../files/resolveInside.ts'
import { createSafeFile, type SafeFile } from '../../files/safeFile.ts'
import { createSteadyFetch } from '../../network/download/createSteadyFetch.ts'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import { getApiSets, shouldOverrideApiSet } from '../../network/download/mirrors.ts'
import { kGFW, type GFW } from '../../network/GFW.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import { getOfficialJavaManifest, installJavaRuntimeWithJsonTask, isWholeRuntime } from './installOfficialJava.ts'
import { installZuluJavaTask } from './installZuluJava.ts'
import { getCommonJavaLocations, getJavaExeFilePath } from './javaLocations.ts'
import { getJavaPlatform } from './javaPlatform.ts'
import { ensureClass, getFileId, getJavaArch, readJavaRelease, resolveJava, scanLocalJava, validateJavaPath, type FoundJava } from './probeJava.ts'
import { getZuluJRE, setupZuluCache } from './zuluCatalogue.ts'

/** Delay after the start, in ms, before the known Java runtimes are checked. Running them slows down the first page. */
const REFRESH_DELAY = 2000
/** Timeout for the first scan of the machine, in ms. If it has found no Java by then, pages wait for its end. */
const SCAN_PATIENCE = 5000

const JAVA_8: JavaVersion = { majorVersion: 8, component: 'jre-legacy' }

@ExposeServiceKey(JavaServiceKey)
export class JavaService extends StatefulService<SharedState<JavaState>> implements JavaServiceMethods {
  readonly #file: SafeFile<Pick<JavaState, 'all'>>
  /** Latest write of `java.json`. The launcher waits for it before it exits. */
  #written = Promise.resolve()

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ServiceStateManager) states: ServiceStateManager,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kSettings) private readonly settings: Settings,
    @Inject(kGFW) private readonly network: GFW,
    @Inject(kFlights) private readonly flights: Flights,
    @Inject(kDownloadOptions) private readonly downloadOptions: DownloadOptions,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(
      app,
      () => states.registerStatic(new JavaState(), JavaServiceKey),
      () => this.#start(),
    )
    this.#file = createSafeFile(this.getAppDataPath('java.json'), JavaSchema, this.logger, [getPath('java.json')])
    app.registryDisposer(() => this.#written)
  }

  async getJavaState() {
    await this.initialize()
    return this.state
  }

  async getPreferredJava() {
    await this.initialize()
    const valid = this.state.all.filter((java) => java.valid)
    return valid.find((java) => java.majorVersion === 8) ?? valid[0]
  }

  async validateJavaPath(path: string) {
    requireString(path)
    await this.initialize()
    return this.#validate(path)
  }

  async resolveJava(path: string) {
    requireString(path)
    await this.initialize()
    return this.#resolve(path)
  }

  @Singleton((force?: boolean) => force)
  async refreshLocalJava(force = false) {
    await this.initialize()
    await this.#refresh(force)
  }

  @Singleton(({ component, arch } = JAVA_8, forceZulu = false) => [component, arch, forceZulu])
  @Lock(({ component } = JAVA_8) => `jre/${component}`)
  async installJava(target = JAVA_8, forceZulu = false) {
    await this.initialize()
    const path = getJavaExeFilePath(await this.#install(target, forceZulu), this.app.platform)
    await validateJavaPath(path)
    // Run the Java even if the list of runtimes has it already: only that proves that the new files work.
    const java = await this.#probe(path)
    if (!java) throw new AnyError('InstallDefaultJavaError', 'Fail to install java', {}, { path })
    return java
  }

  async removeJava(path: string) {
    requireString(path)
    await this.initialize()
    const known = this.#find(path)
    if (known) this.state.javaRemove(known)
  }

  async #start() {
    ensureClass(this.app).catch(this.warn)
    const { all } = await this.#file.read()
    this.log(`Loaded ${all.length} java from cache.`)
    this.state.javaUpdate(await Promise.all(all.map(async (java) => ({ ...java, path: await findMoved(java.path) }))))
    this.state.subscribeAll(() => (this.#written = this.#file.write({ all: this.state.all }).catch(this.error)))
    setupZuluCache(this.app).catch(this.warn)
    const refresh = () => this.#refresh().catch(this.error)
    if (all.length > 0) return void setTimeout(refresh, REFRESH_DELAY).unref()
    const scan = refresh()
    await Promise.race([scan, sleep(SCAN_PATIENCE, undefined, { ref: false })])
    // Wait for the whole scan before reporting no Java at all: the user would install one needlessly.
    if (this.state.all.length === 0) await scan
  }

  #find(path: string) {
    return this.state.all.find((java) => isSamePath(java.path, path))
  }

  async #validate(path: string): Promise<JavaPathState> {
    const pathState = await validateJavaPath(path)
    const known = this.#find(path)
    if (known?.valid && pathState !== JavaPathState.Valid) this.state.javaUpdate({ ...known, valid: false })
    return pathState
  }

  async #resolve(path: string): Promise<JavaRecord | undefined> {
    const pathState = await this.#validate(path)
    const known = this.#find(path)
    if (known?.valid) return known
    if (pathState !== JavaPathState.Missing) return this.#probe(path)
    this.log(`Skip resolve missing java ${path}`)
  }

  /** Runs an executable to find its Java version. Undefined if it is no Java, or if files of its runtime are missing. */
  async #run(path: string): Promise<FoundJava | undefined> {
    const root = this.getPath('jre')
    const [name] = relative(root, path).split(sep)
    const isWhole = !isInside(root, path) || (await isWholeRuntime(join(root, name)))
    return isWhole ? resolveJava(path) : undefined
  }

  /** Adds a Java to the list of runtimes, or updates it there. Returns undefined if it does not work. */
  async #probe(path: string): Promise<JavaRecord | undefined> {
    const found = await this.#run(path)
    if (found) {
      this.log(`Resolved java ${found.version} in ${path}`)
      const java = await this.#describe(found)
      this.state.javaUpdate(java)
      return java
    }
    const release = await readJavaRelease(path)
    this.log(`Resolved invalid ${release ? `java ${release.version}` : 'unknown version java'} in ${path}`)
    this.state.javaUpdate({ version: '', majorVersion: 0, ...release, path, valid: false })
  }

  async #describe(java: FoundJava, arch?: string): Promise<JavaRecord> {
    arch ??= await getJavaArch(this.app, java.path).catch((error) => void this.error(error))
    return { ...java, valid: true, arch }
  }

  async #refresh(force = false) {
    const found = force || this.state.all.length === 0 ? await this.#scan() : []
    await this.#revalidate(this.state.all.filter(({ path }) => !found.includes(path)))
    const root = this.getPath('jre')
    const names = (await readdirIfPresent(root)).filter((name) => !name.startsWith('.'))
    const installed = names.map((name) => getJavaExeFilePath(join(root, name), this.app.platform))
    await Promise.all(installed.filter((path) => !this.#find(path)).map((path) => this.#resolve(path)))
  }

  /** Returns the paths of all working Java runtimes on this machine. */
  async #scan(): Promise<string[]> {
    this.log('Force update or no local cache found. Scan java through the disk.')
    const { platform } = this.app
    const found = await scanLocalJava(await getCommonJavaLocations(platform), platform, async (java) => this.state.javaUpdate(await this.#describe(java)))
    this.log(`Found ${found.length} java.`)
    return found.map(({ path }) => path)
  }

  async #revalidate(known: JavaRecord[]) {
    this.log(`Re-validate cached ${known.length} java locations.`)
    const files = await Promise.all(known.map(({ path }) => getFileId(path)))
    const results: JavaRecord[] = []
    for (const [index, java] of known.entries()) {
      // Several paths may lead to the same Java. Checking it once is enough.
      if (files[index] && files.indexOf(files[index]) !== index) continue
      // Check one Java after the other: starting a process blocks the event loop, so the windows get no answers meanwhile.
      const found = await this.#run(java.path)
      // Earlier launchers recorded every 64-bit Java as x64. On ARM, the stored architecture may therefore be wrong.
      const arch = process.arch === 'arm64' ? undefined : java.arch
      results.push(found ? await this.#describe(found, arch) : { ...java, valid: false })
    }
    const invalid = results.filter(({ valid }) => !valid)
    if (invalid.length > 0) this.log(`Invalidate ${invalid.length} java!`)
    for (const { path } of invalid) this.log(path)
    // The user may have removed a Java from the list during the check.
    this.state.javaUpdate(results.filter(({ path }) => this.#find(path)))
  }

  /**
   * Installs a Java runtime that the game needs.
   * @returns the folder of the runtime
   */
  async #install({ component, majorVersion, arch }: JavaVersion, forceZulu: boolean): Promise<string> {
    const { forceZuluJre } = this.flights
    if (forceZuluJre) this.log('Force install zulu jre by flight')
    const hasMirrors = shouldOverrideApiSet(this.settings, this.network.inside)
    const mirrors = hasMirrors ? getApiSets(this.settings).map(({ url }) => url) : []
    const own = getJavaPlatform()
    const platform = { ...own, arch: arch ?? own.arch }
    const send = createSteadyFetch((...request) => this.app.fetch(...request), this.downloadOptions.dispatcher)
    const official = forceZulu || forceZuluJre ? undefined : await getOfficialJavaManifest(send, component, mirrors, platform)
    const name = platform.arch === own.arch ? component : `${component}-${platform.arch}`
    // `component` comes from a version's file or from a page, so it may contain a path traversal.
    const folder = resolveInside(this.getPath('jre'), official ? name : `${name}-zulu`)
    if (official) {
      this.log(`Install official jre runtime ${component} ${majorVersion} ${official.version.name}`)
      const install = installJavaRuntimeWithJsonTask(official, folder, mirrors, this.downloadOptions)
      await this.submit(install.setName('installJre', { version: majorVersion }))
    } else {
      this.log(`Install zulu jre runtime ${component} ${majorVersion}`)
      const build = await getZuluJRE(this.app, component, platform)
      await this.submit(installZuluJavaTask(build, folder, majorVersion, this.downloadOptions))
    }
    return folder
  }
}
