import { basename } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { CurseforgeV1Client } from '#shared/market/CurseforgeV1Client'
import { getModrinthPrimaryFile, guessCurseforgeFileUrl } from '#shared/market/marketFiles'
import type { ModrinthVersion } from '#shared/market/modrinth'
import type { ModrinthV2Client } from '#shared/market/ModrinthV2Client'
import { isHttpUrl } from '#shared/util/isHttpUrl'
import { joinSignals } from '#shared/util/joinSignals'
import { SignalTask } from '../../core/tasks/SignalTask.ts'
import { CURSEFORGE_API_KEY } from '../../network/services.ts'
import { isContentFile } from '../content/isContentFile.ts'

/**
 * Adds download URLs and ids of the markets to the records of mods and packs.
 * Returns whether it found any.
 */
export class ResolveInstanceFileTask extends SignalTask<boolean> {
  readonly #files: InstanceFile[]

  /** @param patience timeout for the answers of the markets, in ms. By default, that of the network applies */
  constructor(
    files: InstanceFile[],
    private readonly curseforge: CurseforgeV1Client,
    private readonly modrinth: ModrinthV2Client,
    private readonly patience?: number,
  ) {
    super()
    this.setName('resolve')
    this.#files = files.filter(({ path }) => isContentFile(path))
  }

  protected override async work(stop: AbortSignal): Promise<boolean> {
    const signal = joinSignals(stop, this.patience ? AbortSignal.timeout(this.patience) : undefined)
    const lookUps = [this.#askCurseforge(signal), this.#askModrinth(signal), this.#askModrinthByHash(signal)]
    // If one market does not answer, the results of the other still count.
    const results = await Promise.allSettled(lookUps)
    stop.throwIfAborted()
    if (results.some((result) => result.status === 'fulfilled' && result.value)) return true
    const failure = results.find((result) => result.status === 'rejected')
    if (failure) throw failure.reason
    return false
  }

  async #askCurseforge(signal: AbortSignal) {
    const files = this.#files.filter((file) => file.curseforge && !hasAddress(file))
    // CurseForge refuses requests without a key.
    if (files.length === 0 || !CURSEFORGE_API_KEY) return false
    const answers = await this.curseforge.getFiles(
      files.map(({ curseforge }) => curseforge!.fileId),
      signal,
    )
    return addUrls(files, (file) => {
      const answer = answers.find(({ id }) => id === file.curseforge!.fileId)
      if (!answer) return []
      return answer.downloadUrl ? [answer.downloadUrl] : guessCurseforgeFileUrl(answer.id, answer.fileName)
    })
  }

  async #askModrinth(signal: AbortSignal) {
    const files = this.#files.filter((file) => file.modrinth && !hasAddress(file))
    if (files.length === 0) return false
    const versions = await this.modrinth.getProjectVersionsById(
      files.map(({ modrinth }) => modrinth!.versionId),
      signal,
    )
    return addUrls(files, (file) =>
      getModrinthUrls(
        file,
        versions.find(({ id }) => id === file.modrinth!.versionId),
      ),
    )
  }

  async #askModrinthByHash(signal: AbortSignal) {
    const files = this.#files.filter(({ curseforge, modrinth, hashes }) => !curseforge && !modrinth && hashes.sha1)
    if (files.length === 0) return false
    const versions = await this.modrinth.getProjectVersionsByHash(
      files.map(({ hashes }) => hashes.sha1!),
      'sha1',
      signal,
    )
    const known = files.filter(({ hashes }) => versions[hashes.sha1!])
    addUrls(known, (file) => getModrinthUrls(file, versions[file.hashes.sha1!]))
    for (const file of known) {
      const { id, project_id: projectId } = versions[file.hashes.sha1!]!
      file.modrinth = { projectId, versionId: id }
    }
    return known.length > 0
  }
}

const hasAddress = ({ downloads = [] }: InstanceFile) => downloads.some((url) => url.startsWith('http'))

/** Adds download URLs to files. Returns whether any file got a new one. */
function addUrls(files: InstanceFile[], getUrls: (file: InstanceFile) => string[]): boolean {
  let isAdded = false
  for (const file of files) {
    const { downloads = [] } = file
    const missing = getUrls(file).filter((url) => isHttpUrl(url) && !downloads.includes(url))
    if (missing.length === 0) continue
    file.downloads = [...downloads, ...missing]
    isAdded = true
  }
  return isAdded
}

/** Download URLs of a file on Modrinth. A version may have several files, and only one has the right digest. */
function getModrinthUrls({ path, hashes }: InstanceFile, version: ModrinthVersion | undefined): string[] {
  if (!version) return []
  const file = hashes.sha1
    ? version.files.find((each) => each.hashes.sha1 === hashes.sha1)
    : (version.files.find(({ filename }) => filename === basename(path)) ?? getModrinthPrimaryFile(version))
  return file ? [file.url] : []
}
