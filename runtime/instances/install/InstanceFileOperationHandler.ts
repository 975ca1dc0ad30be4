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

/** Brings the new files of an instance into the workspace, each from the nearest place that has it. */
export class InstanceFileOperationHandler {
  /** The files that no source can supply. */
  readonly unresolvable = new Set<InstanceFile>()
  /** Whether a friend is asked before the servers that have the same files. */
  asksFriendsFirst = false
  readonly #links: LinkJob[] = []
  readonly #unzips: UnzipJob[] = []
  readonly #downloads: DownloadJob[] = []
  /** The open archives by their paths. */
  readonly #archives = new Map<string, SharedZip>()
  /** What the index knows of files with the same content, by its SHA-1. */
  readonly #copies = new Map<string, ResourceSnapshot[]>()

  /** @param finished gets the paths of the files that are ready */
  constructor(
    private readonly registry: ObjectFactory,
    private readonly resources: ResourceManager,
    private readonly workspace: InstallWorkspace,
    private readonly finished: Set<string>,
  ) {}

  /**
   * The tasks that can run side by side. Whoever asks for them disposes this, too.
   * @param needsAll whether they fail when a file has gone
   * @param askServers finds out whether a server that cannot be reached has gone, too. Without it, they fail for its files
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

  /** Tells the index which files of the markets the new mods and packs are. */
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
    // Modrinth was asked for the others before they were installed.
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

  /** The index keeps it, so that the folder of the mods need not read them once more. */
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

  /** Asks for many at a time: the windows would have to wait for thousands of questions. */
  async #findCopies(files: InstanceFile[]) {
    for (const { hashes } of files) if (hashes.sha1) this.#copies.set(hashes.sha1, [])
    const hashes = [...this.#copies.keys()]
    for (let start = 0; start < hashes.length; start += HASHES_AT_ONCE) {
      const snapshots = await this.resources.getSnapshotsByHash(hashes.slice(start, start + HASHES_AT_ONCE))
      for (const snapshot of snapshots) this.#copies.get(snapshot.sha1)!.push(snapshot)
      await setImmediate()
    }
  }

  /** A file that has this content already, in any instance. */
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
      // Another modpack may lie there by now, under the same name.
      const isOther = !!entry && !!hashes.crc32 && hashes.crc32 !== `${entry.crc32}`
      if (path && (!archive || isOther)) gone ??= path
      if (!archive || !entry || isOther) continue
      this.#unzips.push({ ...this.#createJob(file, entry.uncompressedSize), archive: archive.file, entry })
      return true
    }
    if (!gone || downloads.some(isHttpUrl)) return false
    // Players delete modpacks that they have dropped, also while some of the mods are still on their way.
    const unpacked = await stat(this.workspace.getStagedPath(file.path)).catch(() => undefined)
    if (unpacked && unpacked.size === file.size) return true
    // The user may put it back.
    throw new AnyError('UnzipFileNotFoundError', `The archive ${gone} is gone`, {}, { path: gone })
  }

  /** Gives nothing when the archive is gone. */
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
    // The connection to a friend outlives a break of minutes, and so does the download.
    const patientUrl = peers?.getHttpDownloadUrl(peerUrl!)
    if (patientUrl) url.splice(this.asksFriendsFirst ? 0 : url.length, 0, patientUrl)
    if (url.length === 0) return false
    const { destination } = this.#createJob(file, 0)
    const options = { ...(await this.registry.get(kDownloadOptions)), url, patientUrl, destination, expectedTotal: size, ...getContentCheck(file.path, hashes) }
    this.#downloads.push({ file, options })
    return true
  }
}
