/*
 * Builds two lists of an instance's files: one to export the instance, with digests and download
 * addresses, and one for its server, with plain paths and sizes. Both first look up the instance
 * by its path and then walk the folder with `discover`, each with its own rule for what to leave
 * out. For the export, the same file objects pass through several steps that fill them in place:
 * first the resource index, then digests, then an online lookup for what the index could not
 * answer. What that lookup leaves in the files is written back to the index.
 */
import type { Stats } from 'node:fs'
import { join } from 'node:path'
import { AnyError } from '#shared/exceptions/AnyError'
import { InstanceIOException } from '#shared/exceptions/Exception'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceManifest } from '#shared/instances/InstanceManifest'
import { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import type { InstanceManifestOptions, InstanceManifestServiceMethods } from '#shared/services/InstanceManifestService'
import { InstanceManifestServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { Inject } from '../../core/registry/Inject.ts'
import { LauncherAppKey } from '../../core/registry/keys.ts'
import { AbstractService } from '../../core/services/AbstractService.ts'
import { ExposeServiceKey } from '../../core/services/ExposeServiceKey.ts'
import { requireObject } from '../../core/services/requireArgument.ts'
import { Singleton } from '../../core/services/Singleton.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { missing } from '../../files/presence.ts'
import { isGameFolder, isRecord } from '../../instances/install/isInstallable.ts'
import { ResolveInstanceFileTask } from '../../instances/install/ResolveInstanceFileTask.ts'
import { InstanceService } from '../../instances/InstanceService.ts'
import { requireModFolders } from '../../instances/requireModFolders.ts'
import { ResourceManager } from '../../resources/ResourceManager.ts'
import { kResourceWorker, type ResourceWorker } from '../../resources/ResourceWorker.ts'
import { decorateInstanceFiles } from './decorateInstanceFiles.ts'
import { discover } from './discoverFiles.ts'
import { getOwnMemory } from './getOwnMemory.ts'
import { EXPORT_RECORD } from './server/earlierExport.ts'

/** Number of files whose digests are computed at once. More would block the windows without being faster. */
const FILES_AT_ONCE = 200

/**
 * Tests the end of the path, so it matches at any depth, such as `config/.DS_Store`.
 */
const isSystemFile = (path: string) => /(\.DS_Store|\.gitignore)$/.test(path)

/** Whether a folder of a server is a mod loader's cache. It is a link to the cache that all instances share. */
const isLoaderCache = (path: string) => /^\.(cache|fabric|mixin\.out)$/.test(path)

/** Whether to leave out a file that does not belong to the instance, or only works on this operating system. */
const isForeign = (path: string, stats: Stats) =>
  isSystemFile(path) ||
  isGameFolder(path) ||
  isRecord(path) ||
  (path === 'server' && stats.isDirectory()) ||
  // Earlier versions of the launcher stored an icon and a record next to each pack.
  /^(resourcepacks|shaderpacks)\/[^/]*\.(json|png)$/.test(path) ||
  /\.(dll|so|exe)$/.test(path)

/**
 * Keeps no state of its own between calls. Instances come from `InstanceService`, and known ids
 * and URLs from `ResourceManager`.
 */
@ExposeServiceKey(InstanceManifestServiceKey)
export class InstanceManifestService extends AbstractService implements InstanceManifestServiceMethods {
  constructor(
    @Inject(LauncherAppKey) app: LauncherApp,
    @Inject(InstanceService) private readonly instances: InstanceService,
    @Inject(ResourceManager) private readonly resources: ResourceManager,
    @Inject(kResourceWorker) private readonly worker: ResourceWorker,
    @Inject(CurseforgeV1Client) private readonly curseforge: CurseforgeV1Client,
    @Inject(ModrinthV2Client) private readonly modrinth: ModrinthV2Client,
  ) {
    super(app)
  }

  /**
   * Rejects if the instance is unknown or a requested digest fails, but not if ids or URLs cannot
   * be found: the files are then listed without them.
   */
  @Singleton(JSON.stringify)
  async getInstanceManifest(options: InstanceManifestOptions): Promise<InstanceManifest> {
    requireObject(options)
    const instance = await this.#find(options.path)
    const { name, description, mcOptions, vmOptions, runtime } = instance
    // Taken out of `this` here, because inside the task's function `this` is the task, whose
    // `yield` is needed below.
    const { resources, worker, curseforge, modrinth, logger } = this
    const getPath = (file: InstanceFile) => join(options.path, file.path)

    // This task is not shown anywhere. It only allows `ResolveInstanceFileTask` to run as its step.
    const files = await task('getInstanceManifest', async function () {
      const discovered = await discover(options.path, logger, isForeign)
      // These are the same objects as in `discovered`, not copies. Whatever later steps write into
      // them ends up in the returned manifest.
      const files = discovered.map(([file]) => file)
      // Runs before the digests are added, because it already sets the SHA-1 of mods and packs,
      // often without reading the file. If it fails, the empty list also skips the online lookup.
      const unaddressed = await decorateInstanceFiles(discovered, getPath, worker, resources).catch((cause) => {
        logger.error(new AnyError('InstanceManifestResolveResourceError', 'Fail to get manifest data for instance file', { cause }))
        return []
      })
      await addDigests(files, options.hashes ?? [], (file, algorithm) => worker.checksum(getPath(file), algorithm))
      if (unaddressed.length === 0) return files
      // A failed lookup is ignored, since a file without a URL can still be listed.
      await this.yield(new ResolveInstanceFileTask(unaddressed, curseforge, modrinth, options.patience)).catch(() => {})
      // Not awaited, so the manifest is returned without waiting for the index. A failure is only
      // logged.
      resources.updateMetadata(unaddressed.map(toUpdate)).catch((error) => logger.warn('Fail to update the resources', error))
      return files
    }).startAndWait()
    // The memory settings are taken from `getOwnMemory` and not from the instance directly, as
    // stored amounts may no longer apply: with `assignMemory: 'auto'` and a stored 8192, both are
    // undefined.
    return { files, name, description, mcOptions, vmOptions, runtime, ...getOwnMemory(instance) }
  }

  /**
   * Paths are relative to the server's folder, also for files taken from the instance:
   * `server/scripts/b.zs` becomes `scripts/b.zs`, and `config/a.toml` stays as it is. No digests
   * are computed, so `hashes` is empty.
   */
  @Singleton(JSON.stringify)
  async getInstanceServerManifest(options: { path: string }): Promise<InstanceFile[]> {
    requireObject(options)
    await this.#find(options.path)
    await requireModFolders(options.path)
    const isLeftOut = (path: string) => isGameFolder(path) || isLoaderCache(path) || isSystemFile(path) || path === EXPORT_RECORD
    const server = join(options.path, 'server')
    const files = await discover(server, this.logger, isLeftOut)
    // Mods' settings are linked into the server's folder at its first start. Until then, they are taken from the instance.
    const isLacking = await Promise.all(SETTINGS_FOLDERS.map((name) => missing(join(server, name))))
    // `Promise.all` keeps the order of its input, so the same index fits both arrays.
    const lacking = SETTINGS_FOLDERS.filter((_, index) => isLacking[index])
    // The filter is also asked about folders, so a top folder such as `saves` is dropped before
    // anything in it is read. If no settings folder is lacking, nothing is added. A folder that
    // the server has is never mixed with the instance's, so no path is listed twice.
    files.push(...(await discover(options.path, this.logger, (path) => isSystemFile(path) || !lacking.includes(path.split('/')[0]!))))
    return files.map(([file]) => file)
  }

  /**
   * The state is searched only after `initialize` has finished. Paths are compared as exact
   * strings, so another spelling of the same folder is not found.
   */
  async #find(instancePath: string) {
    await this.instances.initialize()
    const instance = this.instances.state.instances.find(({ path }) => path === instancePath)
    if (!instance) throw new InstanceIOException({ type: 'instanceNotFound', instancePath })
    return instance
  }
}

/**
 * Fills in the digests that a file does not have yet and keeps existing ones. With no algorithms
 * it does nothing. If a digest comes back empty, its key stays absent.
 */
async function addDigests(files: InstanceFile[], algorithms: string[], getDigest: (file: InstanceFile, algorithm: string) => Promise<string | undefined>) {
  const addMissing = (file: InstanceFile) =>
    algorithms
      .filter((algorithm) => !file.hashes[algorithm])
      .map(async (algorithm) => {
        const digest = await getDigest(file, algorithm)
        if (digest) file.hashes[algorithm] = `${digest}`
      })
  // Each group has to finish before the next one starts: 450 files are handled as 200, 200 and 50.
  // The limit counts files, so two algorithms can mean 400 digests at once.
  for (let start = 0; start < files.length; start += FILES_AT_ONCE) {
    await Promise.all(files.slice(start, start + FILES_AT_ONCE).flatMap(addMissing))
  }
}

/**
 * The SHA-1 is present because this is used for files that `decorateInstanceFiles` returned, and
 * those were found in the index by it. An id that is still unknown is left out instead of being
 * passed as undefined.
 */
const toUpdate = ({ hashes, modrinth, curseforge, downloads }: InstanceFile) => ({
  hash: hashes.sha1!,
  metadata: { ...(modrinth && { modrinth }), ...(curseforge && { curseforge }) },
  uris: downloads,
})
