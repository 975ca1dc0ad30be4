import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { isUpstreamIsSameOrigin, type InstanceUpstream } from '#shared/instances/InstanceUpstream'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getDomainedPath } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { ResourceWorker } from '../../resources/ResourceWorker.ts'
import { isSnapshotValid } from '../../resources/snapshots.ts'
import type { InstanceService } from '../InstanceService.ts'
import { computeFileUpdates, type FileProbes } from './computeFileUpdates.ts'
import { InstallRecords, type InstallPlan } from './InstallRecords.ts'
import { isInstallable } from './isInstallable.ts'

interface InstalledFiles {
  files: InstanceFile[]
  /** When they were installed, if that is known. */
  mtime?: number
  /** The paths that the installation left alone. */
  untouched?: string[]
}

/** Decides what an installation changes in an instance. */
export class UpdateFinder {
  constructor(
    private readonly resources: ResourceManager,
    private readonly worker: ResourceWorker,
    private readonly instances: InstanceService,
  ) {}

  async find(path: string, plan: InstallPlan): Promise<InstanceFileUpdate[]> {
    return this.compare(path, plan.files, await this.findInstalled(path, plan))
  }

  /** @param untouched the paths that shall stay as they are */
  async compare(path: string, files: InstanceFile[], installed: InstalledFiles, untouched: string[] = []): Promise<InstanceFileUpdate[]> {
    const updates = await computeFileUpdates(path, installed.files, files, installed.mtime, this.#probes, installed.untouched)
    return updates.filter(({ file }) => isInstallable(path, file.path) && !untouched.includes(file.path))
  }

  /** What was installed before. Fails when it came from elsewhere. */
  async findInstalled(path: string, { kind, upstream, oldFiles = [] }: InstallPlan): Promise<InstalledFiles> {
    if (kind === 'market') return { files: oldFiles, mtime: Date.now() }
    // Nobody knows whose the present files are.
    if (kind !== 'update') return { files: [] }
    const lock = (await new InstallRecords(path).readLock()) ?? (await this.#getLegacyLock(path))
    if (!lock) return { files: [] }
    if (isUpstreamIsSameOrigin(lock.upstream, upstream)) return lock
    throw new AnyError('InstanceUpstreamError', 'The instance is locked by another upstream')
  }

  /** Instances from before there were locks have the files of the modpack that they came from. */
  async #getLegacyLock(path: string) {
    const { all } = await this.instances.getSharedInstancesState()
    const upstream = all[path]?.upstream
    const uri = upstream && getModpackUri(upstream)
    if (!uri) return undefined
    const sha1 = ('sha1' in upstream && upstream.sha1) || (await this.resources.getHashByUri(uri))
    const modpack = sha1 ? (await this.resources.getMetadataByHash(sha1))?.instance : undefined
    return modpack && { upstream, files: modpack.files, mtime: undefined }
  }

  readonly #probes: FileProbes = {
    getSha1: async (_instancePath, file) => {
      const known = await this.resources.getSnapshotByDomainedPath(getDomainedPath(file.path, this.resources.context.root))
      return (known && isSnapshotValid(file, known) ? known : await this.resources.getSnapshot(file)).sha1
    },
    getCrc32: (_instancePath, file) => this.worker.checksum(file.path, 'crc32'),
  }
}

function getModpackUri(upstream: InstanceUpstream): string | undefined {
  if (upstream.type === 'modrinth-modpack') return `modrinth:${upstream.projectId}:${upstream.versionId}`
  return upstream.type === 'curseforge-modpack' ? `curseforge:${upstream.modId}:${upstream.fileId}` : undefined
}
