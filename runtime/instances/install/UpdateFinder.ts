import { join } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { isUpstreamIsSameOrigin, type InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { getSwitchedPath, matchPaths } from '#shared/instances/switchedMods'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getDomainedPath } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { ResourceWorker } from '../../resources/ResourceWorker.ts'
import { isSnapshotValid } from '../../resources/snapshots.ts'
import type { InstanceService } from '../InstanceService.ts'
import { computeFileUpdates, type GetDigest } from './computeFileUpdates.ts'
import { holdsOnly } from './emptyFolders.ts'
import { joinFriendMods } from './friendMods.ts'
import { getFriendOf } from './getFriendOf.ts'
import { InstallBounds } from './InstallBounds.ts'
import { InstallRecords, type InstallPlan } from './InstallRecords.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { findSwitched } from './keepSwitches.ts'
import { leaveDeleted } from './leaveDeleted.ts'
import { findOwnMods, replaceOwnMods } from './ownMods.ts'

interface FoundUpdates {
  updates: InstanceFileUpdate[]
  /** The new files that have no place: their names lead elsewhere, or a folder stands there. */
  refused: InstanceFile[]
}

/** Decides what an installation changes in an instance. */
export class UpdateFinder {
  /** @param learnFiles has the index know which files a version of a modpack has */
  constructor(
    private readonly resources: ResourceManager,
    private readonly worker: ResourceWorker,
    private readonly instances: InstanceService,
    private readonly learnFiles: (upstream: InstanceUpstream) => Promise<unknown>,
  ) {}

  async find(path: string, plan: InstallPlan): Promise<InstanceFileUpdate[]> {
    const installed = await this.findInstalled(path, plan)
    const { updates } = await this.compare(path, plan.files, installed)
    if (plan.kind !== 'update') return updates
    const own = await findOwnMods(path, plan.files, updates, this.resources)
    return [...(await leaveDeleted(path, installed, updates, own, this.resources)), ...own]
  }

  /**
   * @param installed what the last installation put there
   * @param untouched the paths that shall stay as they are
   */
  async compare(path: string, files: InstanceFile[], installed: InstanceFile[], untouched: string[] = []): Promise<FoundUpdates> {
    const bounds = new InstallBounds(path, this.resources.context.root)
    const [oldFiles, newFiles] = await Promise.all([installed, files].map((list) => bounds.filter(list)))
    const found = await computeFileUpdates(path, oldFiles!, newFiles!, this.#getDigest)
    const placed = new Set(found.map(({ file }) => file.path))
    const isUntouched = matchPaths(untouched)
    const updates = found.filter(({ file }) => !isUntouched(file))
    // A folder of the last version makes room for a file when all that is in it goes anyway.
    const leaving = new Set(updates.filter(({ operation }) => operation.endsWith('remove')).map(({ file }) => join(path, file.path)))
    for (const file of newFiles!) {
      if (placed.has(file.path) || !oldFiles!.some((old) => old.path.startsWith(`${file.path}/`))) continue
      if (!(await holdsOnly(join(path, file.path), leaving))) continue
      updates.push({ file, operation: 'add' })
      placed.add(file.path)
    }
    return { updates, refused: files.filter((file) => !placed.has(file.path)) }
  }

  /** What was installed before. Fails when it came from elsewhere. */
  async findInstalled(path: string, { kind, upstream, oldFiles = [] }: Pick<InstallPlan, 'kind' | 'upstream' | 'oldFiles'>): Promise<InstalledFile[]> {
    // Of a new game or a friend's files, nothing was there: what is there now is the player's.
    if (kind !== 'update') return findSwitched(path, oldFiles)
    const lock = (await new InstallRecords(path).readLock()) ?? (await this.#getLegacyLock(path))
    if (!lock) return []
    if (isUpstreamIsSameOrigin(lock.upstream, upstream)) return findSwitched(path, lock.files)
    throw new InternalError('InstanceUpstreamError', 'The instance is locked by another upstream')
  }

  /** Fits what has arrived to what the player has, by all that was to be installed. */
  async join({ kind, files, untouched = [] }: InstallPlan, updates: InstanceFileUpdate[], workspace: InstallWorkspace): Promise<InstanceFileUpdate[]> {
    const friend = getFriendOf(files)
    if (friend) return joinFriendMods({ friend, files, untouched }, updates, workspace, this.resources, this.#getDigest)
    if (kind !== 'update') return updates
    const left = untouched.flatMap((path) => [path, getSwitchedPath(path)].map((each) => ({ path: each })))
    return replaceOwnMods([...files, ...left], updates, workspace, this.resources)
  }

  /** Instances from before there were locks, or from another launcher, have the files of the modpack that they came from. */
  async #getLegacyLock(path: string) {
    const { all } = await this.instances.getSharedInstancesState()
    const upstream = all[path]?.upstream
    if (!upstream || !getModpackUri(upstream)) return undefined
    const modpack = (await this.#findModpack(upstream)) ?? (await this.learnFiles(upstream).then(() => this.#findModpack(upstream)))
    return modpack && { upstream, files: modpack.files }
  }

  async #findModpack(upstream: InstanceUpstream) {
    const known = 'sha1' in upstream && upstream.sha1 ? [upstream.sha1] : await this.resources.getHashesByUris([getModpackUri(upstream)!])
    return (await this.resources.getMetadataByHashes(known)).find(({ instance }) => instance)?.instance
  }

  readonly #getDigest: GetDigest = async (file, algorithm) => {
    try {
      if (algorithm === 'crc32') return `${await this.worker.checksum(file.path, algorithm)}`
      if (algorithm !== 'sha1') return await this.worker.checksum(file.path, algorithm)
      const known = await this.resources.getSnapshotByDomainedPath(getDomainedPath(file.path, this.resources.context.root))
      return (known && isSnapshotValid(file, known) ? known : await this.resources.getSnapshot(file)).sha1
    } catch {
      return undefined
    }
  }
}

/** How the index knows a version of a modpack. */
export function getModpackUri(upstream: InstanceUpstream): string | undefined {
  if (upstream.type === 'modrinth-modpack') return `modrinth:${upstream.projectId}:${upstream.versionId}`
  return upstream.type === 'curseforge-modpack' ? `curseforge:${upstream.modId}:${upstream.fileId}` : undefined
}
