import { once } from 'node:events'
import { dirname, join } from 'node:path'
import type { FSWatcher } from 'chokidar'
import { AnyError } from '#shared/exceptions/AnyError'
import { VersionServiceKey } from '#shared/services/keys'
import type { VersionServiceMethods } from '#shared/services/VersionService'
import { LocalVersions } from '#shared/state/LocalVersions'
import type { SharedState } from '#shared/state/StateClass'
import { getResolvedVersionHeader } from '#shared/versions/loaderVersions'
import type { AssetIndexRecord, ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { VersionHeader } from '#shared/versions/VersionHeader'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, kSettings, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { Lock } from '../../core/services/Lock.ts'
import { Singleton } from '../../core/services/Singleton.ts'
import { StatefulService } from '../../core/services/StatefulService.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { validateSha1 } from '../../files/checksum.ts'
import { copyPassively } from '../../files/copyPassively.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { getLinkTarget, linkOrCopyFile } from '../../files/links.ts'
import { makeFolder, readdirEnsured } from '../../files/makeFolder.ts'
import { exists, isDirectory, readdirIfPresent } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { hasOwnGame } from './hasOwnGame.ts'
import { LockKey } from './LockKey.ts'
import { MinecraftFolder } from './MinecraftFolder.ts'
import { getServerHeader, readServerVersion } from './serverVersion.ts'
import { Version } from './Version.ts'
import { watchVersions } from './watchVersions.ts'

/** Called for each version after its files were read. May change the version. */
type VersionResolver = (version: ResolvedVersion) => Promise<void> | void

@ExposeServiceKey(VersionServiceKey)
export class VersionService extends StatefulService<SharedState<LocalVersions>> implements VersionServiceMethods {
  readonly #resolvers: VersionResolver[] = []
  /** Refreshes of the version list that wait for the running one, by the key of `#refreshOnce`. */
  readonly #nextRefreshes = new Map<string, Promise<void>>()
  /** Ids of versions that cannot be read, with the id of the version that caused the error: itself, or one that it inherits from. */
  readonly #broken = new Map<string, string | undefined>()
  #scan?: Promise<void>
  #watcher?: FSWatcher

  /** Registers a function that is called for every version. It is a property, as pages can call every method. */
  readonly registerResolver = (resolver: VersionResolver) => void this.#resolvers.push(resolver)

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(ServiceStateManager) states: ServiceStateManager,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(
      app,
      () => states.registerStatic(new LocalVersions(), VersionServiceKey),
      () => this.#start(),
    )
  }

  async getLocalVersions() {
    await this.initialize()
    return this.state
  }

  async getLocalVersion(id: string) {
    return this.state.local.find((version) => version.id === id)
  }

  async resolveLocalVersion(id: string, root = this.getPath()): Promise<ResolvedVersion> {
    const version = await Version.parse(root, id).catch(addFiles)
    for (const resolver of this.#resolvers) {
      try {
        await resolver(version)
      } catch (cause) {
        this.error(new AnyError('VersionResolverError', `An error occurred during post resolve version ${id}`, { cause }))
      }
    }
    // Only the top level is frozen: the middlewares of a launch still replace libraries in the list.
    return Object.freeze(version)
  }

  async resolveServerVersion(id: string): Promise<ResolvedServerVersion> {
    return readServerVersion(this.#folder, id)
  }

  @Singleton()
  async refreshVersions() {
    this.#scan = this.#readAll()
    await this.#scan
  }

  async refreshVersion(id: string) {
    const refresh = (version: string) => this.#refreshOnce(`versions/${version}`, () => this.#refresh(version))
    await refresh(id)
    // Versions that inherit from this one become available or unavailable together with it.
    const heirs = this.state.local.filter((version) => version.id !== id && version.inheritances.includes(id))
    const waiting = [...this.#broken].filter(([heir, culprit]) => heir !== id && culprit === id)
    await Promise.all([...heirs.map((version) => version.id), ...waiting.map(([heir]) => heir)].map(refresh))
  }

  async refreshServerVersion(id: string) {
    await this.#refreshOnce(`servers/${id}`, async () => {
      try {
        const server = await readServerVersion(this.#folder, id)
        // A server's file without libraries uses those of the client's version file. Only these distinguish the first versions of
        // NeoForge from Forge.
        const { libraries } = server.libraries.length > 0 ? server : await Version.parse(this.#folder, id).catch(() => server)
        this.state.serverProfileAdd(getServerHeader(id, { ...server, libraries }))
      } catch {
        if (this.state.servers.some((server) => server.id === id)) this.state.serverProfileRemove(id)
      }
    })
  }

  @Lock(LockKey.version)
  async deleteVersion(id: string) {
    const folder = this.#folder
    const root = folder.getVersionRoot(id)
    // Some launchers store a game's worlds in its version's folder. Then only the version's own files are deleted.
    const rest = (await hasOwnGame(root)) ? folder.getVersionJson(id) : root
    // Files that a running game may have open come first: if Windows refuses to delete them, the version is still complete.
    const own = [folder.getVersionJar(id), folder.getNativesRoot(id), rest]
    // A link leads to the version of another launcher, which must stay. Only the link is deleted.
    for (const path of (await getLinkTarget(root)) ? [root] : own) await removeFolder(path)
    this.state.localVersionRemove(id)
  }

  async showVersionsDirectory() {
    await this.app.shell.openDirectory(this.#folder.versions)
  }

  async showVersionDirectory(id: string) {
    await this.app.shell.openDirectory(this.#folder.getVersionRoot(id))
  }

  async migrateMinecraftFile(path = this.minecraftPath) {
    const target = this.getPath()
    if (isSamePath(path, target) || !(await exists(path))) return
    this.log(`Try to migrate the version from ${path}`)
    const clone = task('cloneMinecraft', async () => {
      await Promise.all(['libraries', 'assets', 'versions'].map((name) => copyPassively(join(path, name), join(target, name))))
    })
    clone.from = path
    await this.submit(clone)
  }

  get #folder() {
    return new MinecraftFolder(this.getPath())
  }

  async #start() {
    await this.#watch()
    this.app.registryDisposer(() => this.#watcher?.close())
    // While the disk with the versions is missing, the watcher stops, and does not notice when the disk is back.
    void this.app.registry.get(kSettings).then((settings) =>
      settings.subscribe('invalidGameDataPathSet', (problem) => {
        if (!problem) this.#watch().catch(this.error)
      }),
    )
  }

  /** Reads all versions, and watches their folder for changes. */
  async #watch() {
    await this.#watcher?.close()
    const { versions } = this.#folder
    await makeFolder(versions)
    const watcher = watchVersions(versions, (id, file) => {
      void (file === 'server.json' ? this.refreshServerVersion(id) : this.refreshVersion(id))
    })
    this.#watcher = watcher
    watcher.on('error', (error) => this.warn(`Fail to watch ${versions}`, error))
    // The watcher only reports changes from here on, so all versions are read after this moment.
    await once(watcher, 'ready').catch(() => {})
    await this.refreshVersions()
  }

  async #readAll() {
    const folder = this.#folder
    const names = (await readdirEnsured(folder.versions)).filter((name) => !name.startsWith('.'))
    const headers = await Promise.all(
      names.map(async (name) => {
        if (!(await isDirectory(join(folder.versions, name)))) return undefined
        void this.refreshServerVersion(name)
        const version = await this.#read(name, 'load')
        if (version?.assetIndex) void this.#linkAssetIndex(folder, version.assetIndex)
        return version && this.#getHeader(name, version)
      }),
    )
    const found = headers.filter((header) => header !== undefined).sort((a, b) => a.id.localeCompare(b.id))
    if (found.length === 0) return this.log('No local game version found.')
    this.state.localVersions(found)
    this.log(`Found ${found.length} local game versions.`)
  }

  /**
   * Runs one refresh at a time for each key. Calls during a refresh share the next one, as files may have changed after the
   * running refresh has read them.
   */
  #refreshOnce(key: string, refresh: () => Promise<void>): Promise<void> {
    const next = this.#nextRefreshes.get(key)
    if (next) return next
    const run = this.mutex.of(`VersionService/${key}`).runExclusive(async () => {
      this.#nextRefreshes.delete(key)
      await refresh()
    })
    this.#nextRefreshes.set(key, run)
    return run
  }

  async #refresh(id: string) {
    // Wait for a running scan: its older result would overwrite this one.
    await this.#scan?.catch(() => {})
    const version = await this.#read(id, 'refresh')
    if (!version) return this.state.localVersionRemove(id)
    this.log(`Refresh local version ${id}`)
    this.state.localVersionAdd(this.#getHeader(id, version))
  }

  /** Reads a version for the list. Undefined if it cannot be used. */
  async #read(id: string, purpose: 'load' | 'refresh'): Promise<ResolvedVersion | undefined> {
    this.#broken.delete(id)
    try {
      return await this.resolveLocalVersion(id)
    } catch (error) {
      this.#broken.set(id, (error as { version?: string }).version)
      if (isMissingVersion(error)) this.warn(`Missing version json for ${id}`)
      else this.warn(`An error occurred during ${purpose} local version ${id}`, error)
    }
  }

  /** The id in the list is the folder's name, as the launcher finds a version by it. The id in the file may differ. */
  #getHeader(id: string, version: ResolvedVersion): VersionHeader {
    return { ...getResolvedVersionHeader(version), id, path: this.#folder.getVersionRoot(id) }
  }

  /** The launcher looks for an asset index under its digest. Other launchers store it under its id. */
  async #linkAssetIndex(folder: MinecraftFolder, { id, sha1 }: AssetIndexRecord) {
    try {
      const [named, wanted] = [folder.getAssetsIndex(id), folder.getAssetsIndex(sha1)]
      // Compare the digest, as different asset indexes may have the same id.
      if (sha1 && !(await exists(wanted)) && (await validateSha1(named, sha1))) await linkOrCopyFile(named, wanted)
    } catch (error) {
      this.warn(`Failed to link asset index ${id}, to ${sha1}.json`, error)
    }
  }
}

type MissingVersionError = Error & { path: string }

const isMissingVersion = (error: unknown): error is MissingVersionError => (error as Error).name === 'MissingVersionJson'

/** For the error report, adds the names of the files in the version's folder. */
async function addFiles(error: unknown): Promise<never> {
  if (!isMissingVersion(error)) throw error
  const files = error.path ? await readdirIfPresent(dirname(error.path)).catch(() => []) : []
  throw Object.assign(error, { files })
}
