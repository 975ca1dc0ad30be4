import { getDownloadBaseOptions } from '../../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../../network/download/DownloadTask.ts'
import { joinUrl } from '../../../network/download/urls.ts'
import { ChecksumValidator, ZipValidator, type DownloadValidator } from '../../../network/download/validators.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'

/** Timeout for a digest from the official repository, in ms. */
const TIMEOUT = 10_000

interface InstallerFile {
  /** Possible Maven coordinates of the installer, the most likely first. */
  names: string[]
  /** URL of the official repository. */
  repository: string
  /** The installer's entry in the list of versions. `path` is relative to the repository, or to its host if it begins with "/". */
  listed?: { path: string; sha1?: string }
}

/** Downloads a loader's installer into the libraries folder, where it is kept for repairs. */
export class DownloadInstallerTask extends DownloadTask {
  constructor({ names, repository, listed }: InstallerFile, folder: MinecraftFolder, options: InstallerOptions) {
    const { mavenHost = [], fetch } = options
    const url = listed && new URL(listed.path, repository)
    const paths = url ? [url.pathname.replace(/^\/(maven\/)?/, '')] : names.map((name) => LibraryInfo.resolve(name).path)
    const urls = [...mavenHost, repository].flatMap((host) => paths.map((path) => joinUrl(host, path)))
    // Use the listed URL only with HTTPS: otherwise, the installer could be manipulated during its download.
    if (url?.protocol === 'https:') urls.push(url.href)
    super({
      ...getDownloadBaseOptions(options),
      url: [...new Set(urls)],
      // A few old installers are published as .zip, but are jars.
      destination: folder.getLibraryByPath(LibraryInfo.resolve(names[0]!).path.replace(/zip$/, 'jar')),
      validator: listed?.sha1 ? { algorithm: 'sha1', hash: listed.sha1 } : new RepositoryValidator(repository, paths, fetch),
    })
    this.setName('downloadInstaller', { version: LibraryInfo.resolve(names[0]!).version })
  }
}

/** Compares a file with the digest in the official repository, even if the file comes from a mirror. */
class RepositoryValidator implements DownloadValidator {
  constructor(
    private readonly repository: string,
    private readonly paths: string[],
    private readonly send: typeof fetch,
  ) {}

  async validate(file: string, url = ''): Promise<void> {
    const path = this.paths.find((each) => url.endsWith(each)) ?? this.paths[0]!
    const hash = await this.#fetchDigest(`${joinUrl(this.repository, path)}.sha1`)
    // Without a digest, check at least that the archive is complete.
    await (hash ? new ChecksumValidator({ algorithm: 'sha1', hash }) : new ZipValidator()).validate(file, url)
  }

  async #fetchDigest(url: string): Promise<string | undefined> {
    const response = await this.send(url, { signal: AbortSignal.timeout(TIMEOUT) }).catch(() => undefined)
    return response?.ok ? /^[\da-f]{40}\b/i.exec(await response.text())?.[0] : undefined
  }
}
