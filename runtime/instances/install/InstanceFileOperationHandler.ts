import { stat } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import { fileURLToPath } from 'node:url'
import { AnyError } from '#shared/exceptions/AnyError'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import type { ObjectFactory } from '../../core/registry/ObjectFactory.ts'
import { kPeerFacade } from '../../core/registry/PeerFacade.ts'
import type { BaseTask } from '../../core/tasks/BaseTask.ts'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { getContentCheck } from '../../network/download/validators.ts'
import { kDownloadOptions } from '../../network/keys.ts'
import type { ResourceSnapshot } from '../../resources/database/ResourceDatabase.ts'
import { getFile } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { isContentFile } from '../content/isContentFile.ts'
import { InstanceFileDownloadTask, type DownloadJob } from './InstanceFileDownloadTask.ts'
import { InstanceFileLinkTask, type LinkJob } from './InstanceFileLinkTask.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { parseZipUri } from './parseZipUri.ts'
import { UnzipFileTask, type UnzipJob } from './UnzipFileTask.ts'
import { ZipManager, type SharedZip } from './ZipManager.ts'

const HASHES_AT_ONCE = 500

/** Puts the new files of an instance into the workspace: from this machine if it has them, else from the network. */
export class InstanceFileOperationHandler {
  /** The files that no source has. */
  readonly unresolvable = new Set<InstanceFile>()
  /** Whether files are requested from the friend first, and only then from servers. */
  asksFriendsFirst = false
  readonly #links: LinkJob[] = []
  readonly #unzips: UnzipJob[] = []
  readonly #downloads: DownloadJob[] = []
  /** Open archives, by their paths. */
  readonly #archives = new Map<string, SharedZip>()
  /** Known files with the same content, by SHA-1. */
  readonly #copies = new Map<string, ResourceSnapshot[]>()

  /** @param finished receives the paths of completed files */
  constructor(
    private readonly registry: ObjectFactory,
    private readonly resources: ResourceManager,
    private readonly workspace: InstallWorkspace,
    private readonly finished: Set<string>,
  ) {}

  /**
   * Creates the tasks that put the new files into the workspace. They can run in parallel. The caller also has to call `dispose`.
   * @param needsAll whether the tasks fail if no server has a file any more
   * @param askServers used to check whether an unreachable server still exists. If absent, the tasks fail for its files
   */
  async prepareInstallFilesTasks(files: InstanceFile[], needsAll: boolean, askServers?: typeof fetch): Promise<BaseTask[]> {
    await this.#findCopies(files)
    for (const file of files) {
      const hasSource = (await this.#link(file)) || (await this.#unzip(file)) || (await this.#download(file))
      if (!hasSource) this.unresolvable.add(file)
    }
    const losses = needsAll ? undefined : { gone: this.unresolvable, askServers }
    return [
      ...(this.#links.length > 0 ? [new InstanceFileLinkTask(this.#links, this.finished)] : []),
      ...(this.#unzips.length > 0 ? [new UnzipFileTask(this.#unzips, this.finished)] : []),
      ...(this.#downloads.length > 0 ? [new InstanceFileDownloadTask(this.#downloads, this.finished, losses)] : []),
    ]
  }

  /** Stores in the index to which projects of the markets the new mods and packs belong. */
  async updateResourceMetadata(files: InstanceFile[], modrinth: ModrinthV2Client): Promise<void> {
    const isKnown = ({ curseforge, modrinth }: InstanceFile) => !!curseforge || !!modrinth
    const updates = await Promise.all(
      files
        .filter((file) => isContentFile(file.path) || isKnown(file))
        .map(async (file) => ({
          file,
          hash: file.hashes.sha1 ?? (await this.#readDigest(file)) ?? '',
        })),
    )
    // `ResolveInstanceFileTask` has already asked Modrinth about files with a known SHA-1.
    const unknown = updates.filter(({ file, hash }) => hash && !file.hashes.sha1 && !isKnown(file))
    const versions = unknown.length > 0 ? await modrinth.getProjectVersionsByHash(unknown.map(({ hash }) => hash)) : {}
    await this.resources.updateMetadata(
      updates
        .filter(({ hash }) => hash)
        .map(({ file, hash }) => {
          const version = versions[hash]
          const found = version && { projectId: version.project_id, versionId: version.id }
          const metadata = { curseforge: file.curseforge, modrinth: file.modrinth ?? found }
          return { hash, metadata, uris: file.downloads?.filter(isHttpUrl) }
        }),
    )
  }

  /** Reads the SHA-1 through the index, which stores it: the watcher of the folder then need not read the file again. */
  async #readDigest({ path }: InstanceFile): Promise<string | undefined> {
    const file = await getFile(this.workspace.getTarget(path))
    return file && (await this.resources.getSnapshot(file)).sha1
  }

  dispose() {
    for (const archive of this.#archives.values()) archive.dispose()
    this.#archives.clear()
  }

  #createJob({ path }: InstanceFile, size: number) {
    return { path, destination: this.workspace.getStagedPath(path), size }
  }

  async #link(file: InstanceFile): Promise<boolean> {
    const [first = ''] = file.downloads ?? []
    const source = first.startsWith('file:') ? fileURLToPath(first) : await this.#findCopy(file.hashes.sha1)
    const stats = source && (await stat(source).catch(() => undefined))
    if (!stats) return false
    this.#links.push({ ...this.#createJob(file, stats.size), source })
    return true
  }

  /** Uses few large queries: thousands of small ones would block the windows. */
  async #findCopies(files: InstanceFile[]) {
    for (const { hashes } of files) if (hashes.sha1) this.#copies.set(hashes.sha1, [])
    const hashes = [...this.#copies.keys()]
    for (let start = 0; start < hashes.length; start += HASHES_AT_ONCE) {
      const snapshots = await this.resources.getSnapshotsByHash(hashes.slice(start, start + HASHES_AT_ONCE))
      for (const snapshot of snapshots) this.#copies.get(snapshot.sha1)!.push(snapshot)
      await setImmediate()
    }
  }

  /** Finds a file with this content in any instance. */
  async #findCopy(sha1: string | undefined): Promise<string | undefined> {
    if (!sha1) return undefined
    for (const snapshot of this.#copies.get(sha1) ?? (await this.resources.getSnapshotsByHash([sha1]))) {
      if (await this.resources.validateSnapshot(snapshot)) return this.resources.getSnapshotPath(snapshot)
    }
    return undefined
  }

  async #unzip(file: InstanceFile): Promise<boolean> {
    const { downloads = [], hashes } = file
    const places = downloads.flatMap((url) => (url.startsWith('zip:') && parseZipUri(url)) || [])
    let gone: string | undefined
    for (const place of places) {
      const path = place.path ?? (await this.#findCopy(place.sha1))
      const archive = path ? await this.#openArchive(path) : undefined
      const entry = archive?.entries.get(place.entry)
      // With another checksum, the archive was replaced by another one of the same name.
      const isOther = !!entry && !!hashes.crc32 && hashes.crc32 !== `${entry.crc32}`
      if (path && (!archive || isOther)) gone ??= path
      if (!archive || !entry || isOther) continue
      this.#unzips.push({ ...this.#createJob(file, entry.uncompressedSize), archive: archive.file, entry })
      return true
    }
    if (!gone || downloads.some(isHttpUrl)) return false
    // The player may delete the modpack file after its files were unpacked, while others are still being downloaded.
    const unpacked = await stat(this.workspace.getStagedPath(file.path)).catch(() => undefined)
    if (unpacked && unpacked.size === file.size) return true
    // The page tells the user, who may restore the archive.
    throw new AnyError('UnzipFileNotFoundError', `The archive ${gone} is gone`, {}, { path: gone })
  }

  /** Opens an archive. Returns nothing if it does not exist any more. */
  async #openArchive(path: string): Promise<SharedZip | undefined> {
    try {
      const archive = this.#archives.get(path) ?? (await (await this.registry.getOrCreate(ZipManager)).open(path))
      this.#archives.set(path, archive)
      return archive
    } catch (error) {
      return handleOnlyNotFound(error)
    }
  }

  async #download(file: InstanceFile): Promise<boolean> {
    const { downloads = [], size, hashes } = file
    const url = downloads.filter(isHttpUrl)
    const peerUrl = downloads.find((url) => url.startsWith('peer:'))
    const peers = peerUrl && this.registry.has(kPeerFacade) ? await this.registry.get(kPeerFacade) : undefined
    // Connections to friends are restored after interruptions of minutes, so the download waits as long.
    const patientUrl = peers?.getHttpDownloadUrl(peerUrl!)
    if (patientUrl) url.splice(this.asksFriendsFirst ? 0 : url.length, 0, patientUrl)
    if (url.length === 0) return false
    const { destination } = this.#createJob(file, 0)
    const options = { ...(await this.registry.get(kDownloadOptions)), url, patientUrl, destination, expectedTotal: size, ...getContentCheck(file.path, hashes) }
    this.#downloads.push({ file, options })
    return true
  }
}
