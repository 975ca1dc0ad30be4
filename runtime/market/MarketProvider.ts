/*
 * Turns a market request into files on disk, either in a plain folder or in an instance. For a
 * folder, each resolved file first gets a path, then a copy known to the resource index is linked
 * there or the file is downloaded, and at last its origin is recorded so that a later request can
 * find it. For an instance, the work is left to the install service. Parallel requests meet in a
 * map of running installs, keyed by destination, where equal ones share a promise.
 */
import { dirname, join, parse } from 'node:path'
import type { MarketRequest } from '#shared/market/MarketRequest'
import type { ResourceDomain, ResourceFile } from '#shared/resources/Resource'
import type { ResourceMetadata } from '#shared/resources/ResourceMetadata'
import { getCurseforgeFileUri, getModrinthVersionFileUri } from '#shared/resources/resourceUris'
import { InstanceInstallServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../core/LauncherApp.ts'
import type { InjectionKey } from '../core/registry/ObjectFactory.ts'
import { kFindService } from '../core/services/findService.ts'
import { kTaskExecutor } from '../core/tasks/keys.ts'
import { linkOrCopyFile, replaceBy } from '../files/links.ts'
import { resolveChild } from '../files/resolveInside.ts'
import { DownloadTask } from '../network/download/DownloadTask.ts'
import { getContentCheck } from '../network/download/validators.ts'
import { kDownloadOptions } from '../network/keys.ts'
import type { ResourceSnapshot } from '../resources/database/ResourceDatabase.ts'
import { getFile } from '../resources/files.ts'
import { ResourceManager } from '../resources/ResourceManager.ts'
import { type MarketClients, type MarketFile, resolveMarketFiles } from './resolveMarketFiles.ts'

interface InstalledMarketFile {
  path: string
  uris: string[]
  metadata: ResourceMetadata
  /** Local copy that was used instead of a download. */
  file?: ResourceFile
  /**
   * Index entry of that copy; like the file, it is absent after a download.
   */
  snapshot?: ResourceSnapshot
}

export const kMarketProvider: InjectionKey<MarketProvider> = Symbol('MarketProvider')

/** Installs files that the user has chosen in a market. */
export class MarketProvider {
  /** Installations in progress, by the path of their file. */
  private readonly running = new Map<string, { uri: string; installed: Promise<InstalledMarketFile> }>()

  constructor(
    private readonly app: LauncherApp,
    private readonly clients: MarketClients,
  ) {}

  /** Installs files from a market. Those that the resource index knows on this machine are not downloaded. */
  async installFile(request: MarketRequest & { directory: string }): Promise<InstalledMarketFile[]> {
    const files = await resolveMarketFiles(this.clients, request, '')
    // The results keep the order of the files. One failure rejects the whole call, while the other
    // installs run on.
    return Promise.all(files.map((file) => this.installOnce(file, request.directory)))
  }

  async installInstanceFile({
    instancePath,
    domain,
    ...request
  }: MarketRequest & { instancePath: string; domain?: ResourceDomain }): Promise<InstalledMarketFile[]> {
    const resolved = await resolveMarketFiles(this.clients, request as MarketRequest, domain ?? '')
    const files = resolved.map(({ icon: _, ...file }) => file)
    const findService = await this.app.registry.get(kFindService)
    const service = await findService(InstanceInstallServiceKey)
    const paths = await service.installInstanceFiles({ kind: 'market', path: instancePath, files })
    // Paths are matched by position, so the service has to answer with one path for each file, in
    // the same order and relative to the instance.
    return files.map((file, index) => ({ path: join(instancePath, paths[index]!), uris: file.downloads ?? [], metadata: getIdentity(file) }))
  }

  /** Installs a file once, even if it is requested twice. It gets a number if another project's file has the same name. */
  private async installOnce(file: MarketFile, directory: string): Promise<InstalledMarketFile> {
    const uri = getUri(file)
    const { name, ext } = parse(file.path)
    // Number 0 is the plain name; after it pack.mrpack becomes pack (1).mrpack, pack (2).mrpack
    // and so on, until a path is free, holds the same content or is being filled with the same
    // file.
    for (let number = 0; ; number++) {
      const destination = resolveChild(directory, number ? `${name} (${number})${ext}` : file.path)
      if (await this.isOther(destination, file)) continue
      // No await may come between this lookup and the set below, or two requests could both find
      // the path unused and start their own install.
      const running = this.running.get(destination)
      // A second download would write into the same pending file, so this file gets a number.
      if (running && running.uri !== uri) continue
      if (running) return running.installed
      // The entry goes away on failure too, so a later request can try again.
      const installed = this.install(file, directory, destination).finally(() => this.running.delete(destination))
      this.running.set(destination, { uri, installed })
      return installed
    }
  }

  /** Whether a different file exists at this path, judged by the digest from the market. */
  private async isOther(path: string, { hashes }: MarketFile): Promise<boolean> {
    // Without a SHA-1 from the market nothing can be compared, and the path counts as free.
    const present = hashes.sha1 ? await getFile(path) : undefined
    if (!present) return false
    const resources = await this.app.registry.getOrCreate(ResourceManager)
    return (await resources.getSnapshot(present)).sha1 !== hashes.sha1
  }

  private async install(file: MarketFile, directory: string, destination: string): Promise<InstalledMarketFile> {
    const resources = await this.app.registry.getOrCreate(ResourceManager)
    const result = (await linkKnownCopy(resources, file, directory, destination)) ?? (await this.download(file, destination))
    const { path, metadata } = result
    // These URIs are the keys by which linkKnownCopy looks a file up, so a later request can be
    // met without a download.
    const news = { metadata, uris: [getUri(file), ...result.uris], icons: file.icon ? [file.icon] : [] }
    // A watched folder takes the news through its queue, together with the path. For any other
    // folder the digest is looked up here and the entry updated directly.
    const watched = resources.getWatched(directory)
    const installed = watched ? undefined : await getFile(path)
    watched?.enqueue({ filePath: path, ...news })
    if (installed) await resources.updateMetadata([{ hash: (await resources.getSnapshot(installed)).sha1, ...news }])
    return result
  }

  private async download(file: MarketFile, destination: string): Promise<InstalledMarketFile> {
    const { path, hashes, downloads = [], modrinth, curseforge } = file
    const [options, submit] = await Promise.all([this.app.registry.get(kDownloadOptions), this.app.registry.get(kTaskExecutor)])
    const task = new DownloadTask({
      ...options,
      url: downloads,
      destination,
      pendingFile: `${destination}.pending`,
      ...getContentCheck(path, hashes),
    })
    if (modrinth) task.setName('installModrinthFile', { ...modrinth, filename: path })
    else task.setName('installCurseforgeFile', { ...curseforge })
    await submit(task)
    return { path: destination, uris: downloads, metadata: getIdentity(file) }
  }
}

/** Links or copies a file that the resource index knows on this machine. Undefined if there is none. */
async function linkKnownCopy(resources: ResourceManager, file: MarketFile, directory: string, destination: string): Promise<InstalledMarketFile | undefined> {
  const uris = file.downloads ?? []
  const known = await resources.getHashesByUris([getUri(file), ...uris])
  // The content at a URL may have changed since the index has stored it.
  const hashes = known.filter((hash) => hash === (file.hashes.sha1 ?? hash))
  if (!hashes.length) return undefined
  const snapshots = await resources.getSnapshotsByHash(hashes)
  // An index entry can outlive its file or the content of it, so each one is checked against the
  // disk before use.
  const copies = await Promise.all(
    snapshots.map(async (snapshot) => {
      const found = await resources.validateSnapshotFile(snapshot)
      return found && { found, snapshot }
    }),
  )
  const valid = copies.filter((copy) => !!copy)
  // A copy already at the destination needs no linking, so it comes first, then one in the same
  // folder, then whichever is left.
  const copy = valid.find(({ found }) => found.path === destination) ?? valid.find(({ found }) => dirname(found.path) === directory) ?? valid[0]
  if (!copy) return undefined

  const { found, snapshot } = copy
  if (found.path !== destination) await replaceBy(destination, (beside) => linkOrCopyFile(found.path, beside))
  const { sha1: _, ...stored } = (await resources.getMetadataByHash(snapshot.sha1)) ?? { sha1: '' }
  // The same content may have been stored under another market. The old identities are blanked
  // before the new one is set, so a copy stored from Modrinth and now requested from CurseForge
  // keeps only the latter.
  const metadata = { ...stored, modrinth: undefined, curseforge: undefined, ...getIdentity(file) }
  return { path: destination, uris, metadata, file: { ...found, path: destination }, snapshot }
}

/**
 * A file without a Modrinth identity must have a CurseForge one, or reading its project id throws.
 */
function getUri({ path, modrinth, curseforge }: MarketFile): string {
  if (modrinth) return getModrinthVersionFileUri({ project_id: modrinth.projectId, id: modrinth.versionId, filename: path })
  return getCurseforgeFileUri({ modId: curseforge!.projectId, id: curseforge!.fileId })
}

const getIdentity = ({ modrinth, curseforge }: MarketFile): ResourceMetadata => (modrinth ? { modrinth } : { curseforge })
