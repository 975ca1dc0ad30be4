import { lstat, stat, unlink } from 'node:fs/promises'
import { basename, join } from 'node:path'
import pLimit from 'p-limit'
import type { MarketRequest } from '#shared/market/MarketRequest'
import type { ResourceDomain } from '#shared/resources/Resource'
import type { InstanceContentServiceMethods, InstanceFilesOptions } from '#shared/services/InstanceContentService'
import type { ResourceState } from '#shared/state/ResourceState'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { kGameDataPath, LauncherAppKey, type PathResolver } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { requireString } from '../../core/services/requireArgument.ts'
import { ServiceStateManager } from '../../core/state/ServiceStateManager.ts'
import { FileWork, type Next } from '../../core/tasks/FileWork.ts'
import { kTaskExecutor, type SubmitTask } from '../../core/tasks/keys.ts'
import { isSameFile } from '../../files/isSameFile.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { isHardLinked, isLinkTo, linkOrCopyFile, linkWithTimeoutOrCopy, replaceBy } from '../../files/links.ts'
import { makeFolder, readdirEnsured, requireFolder } from '../../files/makeFolder.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { removeFolder } from '../../files/removeFolder.ts'
import { resolveChild } from '../../files/resolveInside.ts'
import type { FileSystem } from '../../formats/fileSystem/FileSystem.ts'
import { openFileSystem } from '../../formats/fileSystem/openFileSystem.ts'
import { LockKey } from '../../game/versions/LockKey.ts'
import { kMarketProvider } from '../../market/MarketProvider.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { findBackupFolder } from '../findBackupFolder.ts'
import { forEachFile } from './forEachFile.ts'
import { installFolder, type Places } from './installFolder.ts'

/** Maximum number of files that are copied at once. With more, creating a link on a slow disk would exceed its timeout. */
const CONCURRENCY = 8

/** Base class of the services for mods, resource packs and shader packs. */
export abstract class AbstractInstanceDomainService extends AbstractService implements InstanceContentServiceMethods {
  abstract readonly domain: ResourceDomain

  /**
   * Whether earlier versions of the launcher replaced the instances' folder for this content with a link to one that all shared.
   */
  protected readonly wasShared: boolean = false

  /**
   * Adds files to the instance's folder for this content.
   * @param backup folder for replaced files, which may be the user's only copy of another file with the same name
   */
  protected readonly putFiles = async ({ files, path }: InstanceFilesOptions, backup?: string) => {
    this.log(`Install ${files.length} to ${path}/${this.domain}`)
    const folder = join(path, this.domain)
    await requireFolder(path)
    await makeFolder(folder)
    const targets = new Map(files.map((file) => [file, resolveChild(folder, basename(file))]))
    const areThere = await Promise.all([...targets].map(([file, target]) => isSamePath(file, target) || isHardLinked(file, target)))
    // All files exist already, so no task is needed: a server can start even while its instance is being copied.
    if (!areThere.includes(false)) return files.map((file) => targets.get(file)!)
    const put = async (next: Next) => {
      const limit = pLimit(CONCURRENCY)
      const install = (file: string) =>
        limit(async () => {
          await next()
          await installFile(file, targets.get(file)!, { games: this.getPath(), host: this.app.host }, backup)
          return targets.get(file)!
        })
      return forEachFile(files, install, { name: 'ResourceInstallError', domain: this.domain })
    }
    return this.submit(new FileWork('work.addFiles', { instance: path }, { reads: files, changes: [...targets.values()] }, put))
  }

  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(ResourceManager) protected readonly resources: ResourceManager,
    @Inject(ServiceStateManager) protected readonly states: ServiceStateManager,
    @Inject(kGameDataPath) private readonly getPath: PathResolver,
    @Inject(kTaskExecutor) private readonly submit: SubmitTask,
  ) {
    super(app)
  }

  /** Whether the game can use a file or folder, judged by its content. */
  protected abstract canUse(files: FileSystem, path: string): Promise<boolean>

  async findUnreadable(files: string[]) {
    const unreadable: string[] = []
    for (const file of files) {
      requireString(file)
      const view = await openFileSystem(file).catch(() => undefined)
      if (!view || !(await this.canUse(view, file))) unreadable.push(file)
      view?.close()
    }
    return unreadable
  }

  async install(options: InstanceFilesOptions) {
    requireString(options.path)
    return this.putFiles(options, join(await findBackupFolder(options.path), this.domain))
  }

  async uninstall({ files, path }: InstanceFilesOptions) {
    requireString(path)
    const folder = join(path, this.domain)
    const remove = async (file: string) => {
      // Rejects files of another instance. The user may have selected a new instance before confirming the deletion.
      const target = resolveChild(folder, file)
      await this.app.works.assertFree({ changes: [target] })
      await removeFolder(target)
    }
    await forEachFile(files, remove, { name: 'ResourceRemoveError', domain: this.domain })
  }

  async watch(instancePath: string) {
    requireString(instancePath)
    const folder = join(instancePath, this.domain)
    // Remove the link through which earlier versions of the launcher shared this folder. A link that the user has created stays.
    if (this.wasShared && (await isLinkTo(folder, this.getPath(this.domain)))) await unlink(folder)
    await requireFolder(instancePath)
    await readdirEnsured(folder)
    return this.states.registerOrGet<ResourceState>(`instance-${this.domain}://${instancePath}`, async ({ doAsyncOperation }) => {
      const lock = this.mutex.of(LockKey.instance(instancePath))
      // Files from a running install are read after its end.
      const watcher = this.resources.watch(folder, this.domain, (job) => doAsyncOperation(lock.waitForUnlock().then(job)))
      await watcher.ready
      this.log(`Mounted on instance ${this.domain}: ${folder}`)
      return [watcher.state, watcher.dispose, watcher.revalidate]
    })
  }

  async installFromMarket(request: MarketRequest & { instancePath: string; replaced?: string[] }) {
    // An old version that is still being copied could not be deleted, and the game does not start with two versions of a mod.
    await this.app.works.assertFree({ changes: request.replaced })
    const market = await this.app.registry.get(kMarketProvider)
    const installed = await market.installInstanceFile({ ...request, domain: this.domain })
    return installed.map(({ path }) => path)
  }

  async showDirectory(instancePath: string) {
    requireString(instancePath)
    await this.app.shell.openDirectory(join(instancePath, this.domain))
  }
}

/** Adds a file or an unpacked pack to the folder, as a link where that is safe, to save disk space. */
async function installFile(source: string, target: string, places: Places, backup?: string) {
  const stats = await stat(source)
  if (isSamePath(source, target) || (await isHardLinked(source, target))) return
  if (backup && (await lstat(target).catch(handleOnlyNotFound))?.isFile() && !(await isSameFile(source, target))) {
    await makeFolder(backup)
    await linkOrCopyFile(target, join(backup, basename(target)))
  }
  await replaceBy(target, (beside) => (stats.isDirectory() ? installFolder(source, beside, places) : linkWithTimeoutOrCopy(source, beside)))
}
