/*
 * Installs LabyMod 4 by downloading its asset jars and then composing a version file.
 * `installLabyMod4Task` picks the manifest's entry for the game version, fetches the assets one by
 * one, and hands over to `JsonTask`. That task merges a published version file with the matching
 * libraries and LabyMod's own jar, and its result, the new version's id, becomes the result of the
 * whole installation. The library jars are only listed in the file, not downloaded here.
 */
import { InternalError } from '#shared/exceptions/AnyError'
import { readJson } from '#shared/network/readJson'
import { LABYMOD_RELEASES } from '#shared/network/services'
import type { LabyModManifest } from '#shared/services/InstallService'
import type { LibraryEntry, VersionManifest } from '#shared/versions/VersionManifest'
import { SignalTask } from '../../core/tasks/SignalTask.ts'
import { task } from '../../core/tasks/TaskRoutine.ts'
import { replaceFile } from '../../files/replaceFile.ts'
import { resolveInside } from '../../files/resolveInside.ts'
import { getDownloadBaseOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../network/download/DownloadTask.ts'
import { LibraryInfo } from '../versions/libraries.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import type { InstallerOptions } from './InstallerOptions.ts'

const DOWNLOADS = `${LABYMOD_RELEASES}/api/v1/download`

interface LabyModLibrary {
  name: string
  sha1: string
  size: number
  url: string
  /** Version of the game for which LabyMod needs this library, or "all". */
  minecraftVersion: string
}

/**
 * Installs LabyMod for a version of the game. Its libraries are installed later.
 * @param tag version of the game
 */
export function installLabyMod4Task(manifest: LabyModManifest, tag: string, location: MinecraftLocation, options: InstallerOptions) {
  return task('installLabyMod', async function () {
    const folder = MinecraftFolder.from(location)
    const { commitReference, assets, minecraftVersions } = manifest
    // The tag must match exactly. An unknown one stops the installation before anything is
    // downloaded.
    const entry = minecraftVersions.find((version) => version.tag === tag)
    if (!entry) throw new InternalError('VersionInfoNotFoundError', `Cannot find version info for ${tag}`)
    // `assets` maps a name to its SHA-1, and the digest serves twice: as the file name in the URL
    // and as the check of the download. On disk the jar is named after the asset alone, so a new
    // build replaces the previous jar at the same path.
    for (const [name, sha1] of Object.entries(assets)) {
      const download = new DownloadTask({
        ...getDownloadBaseOptions(options),
        url: `${DOWNLOADS}/assets/labymod4/production/${commitReference}/${name}/${sha1}.jar`,
        destination: resolveInside(folder.getPath('labymod-neo/assets'), `${name}.jar`),
        validator: { algorithm: 'sha1', hash: sha1 },
      })
      // Each download is awaited before the next starts, and the first failure ends the task, so
      // no version file is written then.
      await this.yield(download.setName('asset', { name }))
    }
    // The version file is written last, so that every version in the list has its assets.
    return this.yield(new JsonTask(manifest, entry, folder, options.fetch))
  })
}

/** LabyMod publishes the version file in several parts. */
class JsonTask extends SignalTask<string> {
  constructor(
    private readonly manifest: LabyModManifest,
    private readonly entry: LabyModManifest['minecraftVersions'][number],
    private readonly folder: MinecraftFolder,
    private readonly send: typeof fetch,
  ) {
    super()
    this.setName('json', { version: entry.tag })
  }

  protected override async work(signal: AbortSignal): Promise<string> {
    const { tag, customManifestUrl } = this.entry
    const { labyModVersion, commitReference, sha1, size } = this.manifest
    // Both requests share the task's signal, so cancelling the task aborts whichever one is
    // running. `fetch` does not reject on an HTTP error status, hence the explicit check of `ok`.
    // The response body goes into the message, while the URL and status are attached as separate
    // fields.
    const read = async (url: string, what: string, errorName: string) => {
      const response = await this.send(url, { signal })
      if (response.ok) return readJson<any>(response, url)
      const { status, statusText } = response
      throw new InternalError(errorName, `Failed to fetch ${what}: ${statusText}: ${await response.text()}`, {}, { url, statusCode: status })
    }
    const list = `${LABYMOD_RELEASES}/api/v1/libraries/production.json`
    const { libraries }: { libraries: LabyModLibrary[] } = await read(list, 'libraries metadata', 'FetchLabyModMetadataError')
    const version: VersionManifest = await read(customManifestUrl, 'version json', 'FetchLabyModVersionJsonError')

    // The published list gives a library's Maven name but no path, so the path is derived from the
    // name. LabyMod's own jar goes through the same function below.
    const describe = ({ name, sha1, size, url }: Omit<LabyModLibrary, 'minecraftVersion'>): LibraryEntry => ({
      name,
      downloads: { artifact: { path: LibraryInfo.resolve(name).path, sha1, size, url } },
    })
    // The id contains the commit, so another build for the same game version gets its own version
    // file. For example, tag "1.20.1" and commit "abc" give "LabyMod-4-1.20.1-abc".
    const id = `LabyMod-4-${tag}-${commitReference}`
    // The order matters: the spread comes first, so that the new `id` and the merged `libraries`
    // override the published ones. With tag "1.20.1", libraries marked "all" or "1.20.1" are kept
    // and one marked "1.19.4" is dropped.
    const manifest: VersionManifest = {
      ...version,
      id,
      // Without `inheritsFrom`, the file does not tell for which version of the game it is.
      ...(!version.inheritsFrom && { _minecraftVersion: tag }),
      libraries: [
        ...(version.libraries ?? []),
        ...libraries.filter(({ minecraftVersion }) => ['all', tag].includes(minecraftVersion)).map(describe),
        describe({ name: `net.labymod:LabyMod:${labyModVersion}`, sha1, size, url: `${DOWNLOADS}/labymod4/production/${commitReference}.jar` }),
      ],
    }
    await replaceFile(this.folder.getVersionJson(id), JSON.stringify(manifest, null, 4))
    return id
  }
}
