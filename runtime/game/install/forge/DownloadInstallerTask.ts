import { getDownloadBaseOptions } from '../../../network/download/DownloadOptions.ts'
import { DownloadTask } from '../../../network/download/DownloadTask.ts'
import { joinUrl } from '../../../network/download/urls.ts'
import { ChecksumValidator, ZipValidator, type DownloadValidator } from '../../../network/download/validators.ts'
import { LibraryInfo } from '../../versions/libraries.ts'
import type { MinecraftFolder } from '../../versions/MinecraftFolder.ts'
import type { InstallerOptions } from '../InstallerOptions.ts'

/** How long the official repository may take to tell a digest. */
const TIMEOUT = 10_000

interface InstallerFile {
  /** The coordinates that the installer may have in a repository, the likely one first. */
  names: string[]
  /** The official repository. */
  repository: string
  /** What the list of versions says of it: where it is, from the repository or from the network's root, and its digest. */
  listed?: { path: string; sha1?: string }
}

/** Fetches the installer of a loader to its place among the libraries, where it stays for repairs. */
export class DownloadInstallerTask extends DownloadTask {
  constructor({ names, repository, listed }: InstallerFile, folder: MinecraftFolder, options: InstallerOptions) {
    const { mavenHost = [], fetch } = options
    const url = listed && new URL(listed.path, repository)
    const paths = url ? [url.pathname.replace(/^\/(maven\/)?/, '')] : names.map((name) => LibraryInfo.resolve(name).path)
    const urls = [...mavenHost, repository].flatMap((host) => paths.map((path) => joinUrl(host, path)))
    // Everyone on the way could change what comes without encryption.
    if (url?.protocol === 'https:') urls.push(url.href)
    super({
      ...getDownloadBaseOptions(options),
      url: [...new Set(urls)],
      // What was published as a zip is a jar all the same.
      destination: folder.getLibraryByPath(LibraryInfo.resolve(names[0]!).path.replace(/zip$/, 'jar')),
      validator: listed?.sha1 ? { algorithm: 'sha1', hash: listed.sha1 } : new RepositoryValidator(repository, paths, fetch),
    })
    this.setName('downloadInstaller', { version: LibraryInfo.resolve(names[0]!).version })
  }
}

/** Compares a file with the digest that the official repository has beside it, wherever the file itself comes from. */
class RepositoryValidator implements DownloadValidator {
  constructor(
    private readonly repository: string,
    private readonly paths: string[],
    private readonly send: typeof fetch,
  ) {}

  async validate(file: string, url = ''): Promise<void> {
    const path = this.paths.find((each) => url.endsWith(each)) ?? this.paths[0]!
    const hash = await this.#fetchDigest(`${joinUrl(this.repository, path)}.sha1`)
    // Without an answer, the installer must at least be whole.
    await (hash ? new ChecksumValidator({ algorithm: 'sha1', hash }) : new ZipValidator()).validate(file, url)
  }

  async #fetchDigest(url: string): Promise<string | undefined> {
    const response = await this.send(url, { signal: AbortSignal.timeout(TIMEOUT) }).catch(() => undefined)
    return response?.ok ? /^[\da-f]{40}\b/i.exec(await response.text())?.[0] : undefined
  }
}
