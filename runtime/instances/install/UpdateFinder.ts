import { join } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { isUpstreamIsSameOrigin, type InstanceUpstream } from '#shared/instances/InstanceUpstream'
import { matchPaths } from '#shared/instances/switchedMods'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { isDirectory } from '../../files/presence.ts'
import { getDomainedPath } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { ResourceWorker } from '../../resources/ResourceWorker.ts'
import { isSnapshotValid } from '../../resources/snapshots.ts'
import type { InstanceService } from '../InstanceService.ts'
import { isContentFile } from '../content/isContentFile.ts'
import { createComparison } from './compareContent.ts'
import { holdsOnly } from './emptyFolders.ts'
import { findOwnMods } from './findOwnMods.ts'
import { readFriendMods } from './friendMods.ts'
import { InstallBounds } from './InstallBounds.ts'
import { InstallRecords, type InstallPlan } from './InstallRecords.ts'
import { mergeFiles, type MergedFile } from './mergeFiles.ts'
import { findSwitched } from './modSwitches.ts'
import { pairFiles, type FilePair, type FindStaged } from './pairFiles.ts'
import { getWorld } from './worlds.ts'

interface FoundUpdates {
  updates: InstanceFileUpdate[]
  /** New files that cannot be installed: their path leads out of the instance, or a folder is in the way. */
  refused: InstanceFile[]
}

/** Decides what an installation changes in an instance: before its files are fetched, and once more when they are there. */
export class UpdateFinder {
  /** @param learnFiles stores in the index which files a version of a modpack has */
  constructor(
    private readonly resources: ResourceManager,
    private readonly worker: ResourceWorker,
    private readonly instances: InstanceService,
    private readonly learnFiles: (upstream: InstanceUpstream) => Promise<unknown>,
  ) {}

  /**
   * Pairs each new file with the version that the instance got from the same source before: its modpack, the market or a friend.
   * Fails if an update is one of another modpack.
   */
  async findPairs(path: string, plan: InstallPlan): Promise<FilePair[]> {
    const bounds = new InstallBounds(path, this.resources.context.root)
    const before = await bounds.filter(await this.#findInstalled(path, plan))
    if (!plan.friend) return pairFiles(before, await bounds.filter(plan.files))
    // Of a friend's mods that the player does not take, only the paths are known. They must not count as deleted by the friend.
    const notTaken = (plan.untouched ?? []).map((name): InstanceFile => ({ path: name, hashes: {} }))
    const pairs = pairFiles(before, await bounds.filter([...plan.files, ...notTaken]))
    // Mods that a friend no longer shares are removed only if the player takes all that the friend shares now, and if most of the earlier
    // ones are among these. A friend who shares a single repaired mod still has the others, and worlds would lose their blocks.
    const isWhole = notTaken.length === 0 && pairs.filter((pair) => pair.before && pair.now).length > before.length / 2
    return pairs.filter(({ now }) => (now ? !notTaken.includes(now) : isWhole))
  }

  /** Files that the instance has from the same modpack or friend, or the old versions that a request for a market's files names. */
  async #findInstalled(path: string, { kind, friend, upstream, oldFiles = [] }: InstallPlan): Promise<InstalledFile[]> {
    if (friend) return readFriendMods(path, friend)
    if (kind !== 'update') return oldFiles
    const lock = (await new InstallRecords(path).readLock()) ?? (await this.#getLegacyLock(path))
    if (!lock || isUpstreamIsSameOrigin(lock.upstream, upstream)) return lock?.files ?? []
    throw new InternalError('InstanceUpstreamError', 'The instance is locked by another upstream')
  }

  /**
   * Finds what an installation changes.
   * @param plan its mods get the names that they will have, on or off
   * @param pairs result of `findPairs`
   * @param findStaged passed once the new files are downloaded. It is sure then which mods they are, and the player may have switched or
   * deleted some in the meantime
   */
  async find(path: string, plan: InstallPlan, pairs: FilePair[], findStaged?: FindStaged): Promise<FoundUpdates> {
    const kind = plan.friend ? 'friend' : plan.kind
    // The pairs lack the mods that the player does not take from a friend. These make room for other versions that the player does take.
    const isUntouched = matchPaths((!plan.friend && plan.untouched) || [])
    const isReady = (file: InstanceFile) => !isUntouched(file) && (!findStaged || !!findStaged(file))
    // After the download, only downloaded files, mods, packs and worlds are compared again. The others have not changed.
    const isSettled = ({ now }: FilePair) => !!findStaged && !!now && !isReady(now) && !isContentFile(now.path) && !getWorld(now.path)
    const open = pairs.filter((pair) => !isSettled(pair))
    const files = await Promise.all(open.map(async ({ before, now }): Promise<MergedFile> => ({ before: before && (await findSwitched(path, before)), now })))
    if (kind === 'update' || kind === 'friend') await findOwnMods(path, files, this.resources, findStaged)

    const merged = await mergeFiles(path, kind, files, this.#compare, isReady)
    const found = merged.flatMap((updates, mod) => updates.map((update) => ({ ...update, mod })))
    // A new file may have the path of a mod that is removed.
    const isRemoval = ({ operation }: InstanceFileUpdate) => operation.endsWith('remove')
    const taken = new Set(found.filter((update) => !isRemoval(update)).map(({ file }) => file.path))
    const updates: InstanceFileUpdate[] = found.filter((update) => !isUntouched(update.file) && !(isRemoval(update) && taken.has(update.file.path)))

    const arriving = files.flatMap(({ now }) => (now && isReady(now) && !taken.has(now.path) ? now : []))
    const blocked = await replaceFolders(path, arriving, updates)
    const placed = new Set(pairs.flatMap(({ now }) => (now && !blocked.includes(now) ? now : [])))
    return { updates, refused: plan.files.filter((file) => !placed.has(file) && !isUntouched(file)) }
  }

  /** Files of the modpack of an instance without `instance-lock.json`, which is from another launcher or an earlier version. */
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

  readonly #compare = createComparison(async (file, algorithm) => {
    try {
      if (algorithm === 'crc32') return `${await this.worker.checksum(file.path, algorithm)}`
      if (algorithm !== 'sha1') return await this.worker.checksum(file.path, algorithm)
      const known = await this.resources.getSnapshotByDomainedPath(getDomainedPath(file.path, this.resources.context.root))
      return (known && isSnapshotValid(file, known) ? known : await this.resources.getSnapshot(file)).sha1
    } catch {
      return undefined
    }
  })
}

/**
 * Lets new files replace folders in which everything is removed anyway. Returns the files that are blocked by other folders.
 * @param updates gets the new files that replace a folder
 */
async function replaceFolders(path: string, files: InstanceFile[], updates: InstanceFileUpdate[]): Promise<InstanceFile[]> {
  const leaving = new Set(updates.flatMap(({ file, operation }) => (operation.endsWith('remove') ? [join(path, file.path)] : [])))
  const blocked: InstanceFile[] = []
  for (const file of files) {
    const place = join(path, file.path)
    if (!(await isDirectory(place))) continue
    if (await holdsOnly(place, leaving)) updates.push({ file, operation: 'add' })
    else blocked.push(file)
  }
  return blocked
}

/** URI of a version of a modpack in the index. */
export function getModpackUri(upstream: InstanceUpstream): string | undefined {
  if (upstream.type === 'modrinth-modpack') return `modrinth:${upstream.projectId}:${upstream.versionId}`
  return upstream.type === 'curseforge-modpack' ? `curseforge:${upstream.modId}:${upstream.fileId}` : undefined
}
