import { join } from 'node:path'
import type { Expression } from 'kysely'
import { InternalError } from '#shared/exceptions/AnyError'
import type { Resource, ResourceDomain, ResourceFile } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { ResourceState } from '#shared/state/ResourceState'
import { Inject } from '../core/registry/Inject.ts'
import { forEachWithoutBlocking } from './forEachWithoutBlocking.ts'
import { isUnderDomainedPath } from './database/isUnderDomainedPath.ts'
import type { ResourceSnapshot } from './database/ResourceDatabase.ts'
import { selectIcons } from './database/selectIcons.ts'
import { getFile, resolveDomainedPath } from './files.ts'
import type { JobRunner, ResourceWatcher } from './folders/ResourceWatcher.ts'
import { watchResourceSecondaryDirectory } from './folders/watchResourceSecondaryDirectory.ts'
import { watchResourcesDirectory } from './folders/watchResourcesDirectory.ts'
import { metadataKinds, pickMetadata } from './metadataKinds.ts'
import { upsertMetadata } from './metadataStore.ts'
import { kResourceContext, type ResourceContext, type ResourceMetadataUpdate } from './ResourceContext.ts'
import { generateResourceV3 } from './resources.ts'
import { isSnapshotValid, takeSnapshot } from './snapshots.ts'

/** The resource index: stores the metadata of mods, packs and worlds, and watches their folders. */
export class ResourceManager {
  readonly #watched = new Map<string, ResourceWatcher>()
  /** Folders that all instances share, by the instance's folder whose files are kept there, too. */
  readonly #primaries = new Map<string, string>()

  constructor(@Inject(kResourceContext) readonly context: ResourceContext) {}

  /** Returns the SHA-1 of the file with this URI, such as a market's id or a download URL. */
  async getHashByUri(uri: string): Promise<string | undefined> {
    return (await this.getHashesByUris([uri]))[0]
  }

  async getHashesByUris(uris: string[]): Promise<string[]> {
    const rows = await this.#db.selectFrom('uris').select('sha1').where('uri', 'in', uris).execute()
    return rows.map((row) => row.sha1)
  }

  getUrisByHash(hashes: string[]): Promise<{ sha1: string; uri: string }[]> {
    return this.#db.selectFrom('uris').select(['sha1', 'uri']).where('sha1', 'in', hashes).execute()
  }

  async getUriByHash(hash: string): Promise<string[]> {
    return (await this.getUrisByHash([hash])).map((row) => row.uri)
  }

  getSnapshotsByIon(inodes: number[]): Promise<ResourceSnapshot[]> {
    return this.#db.selectFrom('snapshots').selectAll().where('ino', 'in', inodes).execute()
  }

  async getSnapshotByIno(ino: number): Promise<ResourceSnapshot | undefined> {
    return (await this.getSnapshotsByIon([ino]))[0]
  }

  getSnapshotsByHash(hashes: string[]): Promise<ResourceSnapshot[]> {
    return this.#db.selectFrom('snapshots').selectAll().where('sha1', 'in', hashes).execute()
  }

  async getSnapshotByHash(hash: string): Promise<ResourceSnapshot | undefined> {
    return (await this.getSnapshotsByHash([hash]))[0]
  }

  getSnapshotsByDomainedPath(paths: string[]): Promise<ResourceSnapshot[]> {
    return this.#db.selectFrom('snapshots').selectAll().where('domainedPath', 'in', paths).execute()
  }

  async getSnapshotByDomainedPath(path: string): Promise<ResourceSnapshot | undefined> {
    return (await this.getSnapshotsByDomainedPath([path]))[0]
  }

  /** Returns what the index knows about the files in a folder, at any depth. */
  getSnapshotsUnderDomainedPath(path: string): Promise<ResourceSnapshot[]> {
    return this.#db.selectFrom('snapshots').selectAll().where(isUnderDomainedPath(path)).execute()
  }

  /** Returns the path that the file had when it was last read. */
  getSnapshotPath(snapshot: ResourceSnapshot): string {
    return resolveDomainedPath(this.context.root, snapshot.domainedPath)
  }

  /** Whether a file is unchanged since it was read. */
  async validateSnapshot(snapshot: ResourceSnapshot): Promise<boolean> {
    return !!(await this.validateSnapshotFile(snapshot))
  }

  /** Returns the file that an entry of the resource index describes; undefined if it was deleted or changed since. */
  async validateSnapshotFile(snapshot: ResourceSnapshot): Promise<ResourceFile | undefined> {
    const file = await getFile(this.getSnapshotPath(snapshot))
    if (!file || isSnapshotValid(file, snapshot)) return file
    this.#db
      .deleteFrom('snapshots')
      .where('domainedPath', '=', snapshot.domainedPath)
      .where('mtime', '=', snapshot.mtime)
      .execute()
      .catch(this.context.logger.warn)
    return undefined
  }

  /** Reads a file now, even if it is already known. */
  getSnapshot(file: ResourceFile): Promise<ResourceSnapshot> {
    return takeSnapshot(file, this.context)
  }

  /** Finds files by their name or their mod's name. The path has to contain the prefix. */
  async getResourcesByKeyword(keyword: string, prefix: string): Promise<Resource[]> {
    const rows = await this.#db
      .selectFrom('snapshots')
      .innerJoin('resources', 'resources.sha1', 'snapshots.sha1')
      .selectAll('resources')
      .select(selectIcons)
      .select(['domainedPath', 'ino', 'mtime', 'fileType'])
      .where(({ eb, fn, val }) => {
        const contains = (where: Expression<string>, text: string) => eb(fn<number>('instr', [fn('lower', [where]), fn('lower', [val(text)])]), '>', 0)
        const path = eb.ref('domainedPath')
        // Searches the file's name without its folders, as one of these is always "mods". `rtrim` cuts the path after its last "/".
        const folder = fn<string>('rtrim', [path, fn('replace', [path, val('/'), val('')])])
        const fileName = fn<string>('substr', [path, eb(fn<number>('length', [folder]), '+', 1)])
        return eb.and([contains(path, prefix), eb.or([contains(eb.ref('resources.name'), keyword), contains(fileName, keyword)])])
      })
      .execute()
    const resources = await Promise.all(
      rows.map(async (row) => {
        const file = await this.validateSnapshotFile(row)
        return file && generateResourceV3(file, row, { ...row, icons: row.icons ?? [] })
      }),
    )
    return resources.filter((resource) => resource !== undefined)
  }

  async getMetadataByHashes(hashes: string[]): Promise<(ResourceMetadata & { sha1: string })[]> {
    const rows = await this.#db
      .selectFrom('resources')
      .select(['sha1', ...metadataKinds])
      .where('sha1', 'in', hashes)
      .execute()
    return rows.map((row) => ({ ...pickMetadata(row), sha1: row.sha1 }))
  }

  async getMetadataByHash(hash: string): Promise<(ResourceMetadata & { sha1: string }) | undefined> {
    return (await this.getMetadataByHashes([hash]))[0]
  }

  /**
   * Keeps a state, which pages follow, equal to the files of a folder.
   * @param runJob runs the reading of each file, and may delay it
   */
  watch(folder: string, domain: ResourceDomain, runJob: JobRunner, state = new ResourceState()): ResourceWatcher {
    const watcher = watchResourcesDirectory(
      folder,
      domain,
      this.context,
      runJob,
      () => {
        // A newer watcher of the same folder may already be registered.
        if (this.#watched.get(folder) === watcher) this.#watched.delete(folder)
      },
      state,
    )
    this.#watched.set(folder, watcher)
    return watcher
  }

  getWatched(folder: string): ResourceWatcher | undefined {
    return this.#watched.get(this.#primaries.get(folder) ?? folder)
  }

  /** Keeps the files of an instance's folder in the shared folder of the same kind, too. */
  watchSecondary(folder: string, domain: ResourceDomain) {
    const primary = join(this.context.root, domain)
    this.#primaries.set(folder, primary)
    return watchResourceSecondaryDirectory(join(folder, domain), primary, this.context, () => this.#primaries.delete(folder))
  }

  /** Stores new metadata of files, and reports it to all watched folders. */
  async updateMetadata(updates: ResourceMetadataUpdate[]): Promise<[]> {
    if (updates.length === 0) return []
    const { eventBus } = this.context
    // A single transaction: hundreds of them would take far longer.
    await this.#db.transaction().execute((db) =>
      forEachWithoutBlocking(updates, async (update) => {
        const { hash, metadata, uris, icons } = update
        if (hash) await upsertMetadata(hash, { db }, metadata, uris, icons, metadata?.name)
        else eventBus.emit('resourceUpdateMetadataError', update, new InternalError('UpdateMetadataError', 'No hash provided'))
      }),
    )
    eventBus.emit('resourceUpdate', updates)
    return []
  }

  get #db() {
    return this.context.db
  }
}
