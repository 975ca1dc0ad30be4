import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'
import { getDownloadBaseOptions, type DownloadFileOptions } from '../../network/download/DownloadOptions.ts'
import { isGone } from '../../network/download/isGone.ts'
import { joinUrl } from '../../network/download/urls.ts'
import { ZipValidator } from '../../network/download/validators.ts'
import { MAVEN_CENTRAL } from '../../network/services.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import type { InstallerOptions } from './InstallerOptions.ts'

/** Fetches the libraries that are missing or damaged. */
export class InstallLibraryTask extends DownloadMultipleTask {
  readonly #libraries: ResolvedLibrary[]
  /** The positions of those that nobody has, and whose substitutes are still to be fetched. */
  readonly #gone = new Set<number>()

  constructor(
    libraries: ResolvedLibrary[],
    folder: MinecraftFolder,
    private readonly installerOptions: InstallerOptions = {},
  ) {
    super(libraries.map((library) => describeDownload(library, folder.getLibraryByPath(library.download.path), installerOptions)))
    this.#libraries = [...libraries]
    this.setName('library', { count: libraries.length })
  }

  override canLack(index: number, error: unknown): boolean {
    const { substitute, download } = this.#libraries[index]!
    // Mirrors may only be in trouble. Its own address knows best.
    const isMissing = (failure: unknown) => (failure as { url?: string }).url === download.url && isGone(failure)
    const canLack = !!substitute && flattenErrors([error]).some(isMissing)
    if (canLack) this.#gone.add(index)
    return canLack
  }

  protected override async process(): Promise<void> {
    await super.process()
    if (this.#gone.size === 0) return
    for (const index of this.#gone) {
      const substitute = this.#libraries[index]!.substitute!
      this.#libraries[index] = substitute
      // The start of the game finds it under the name of the file that it stands in for.
      this.options[index] = describeDownload(substitute, this.options[index]!.destination, this.installerOptions)
    }
    this.#gone.clear()
    await super.process()
  }
}

function describeDownload(library: ResolvedLibrary, destination: string, options: InstallerOptions): DownloadFileOptions {
  const { sha1, size } = library.download
  return {
    ...getDownloadBaseOptions(options),
    url: resolveLibraryDownloadUrls(library, options),
    destination,
    validator: sha1 ? { algorithm: 'sha1', hash: sha1 } : new ZipValidator(),
    expectedTotal: size > 0 ? size : undefined,
  }
}

export function installLibrariesTask(
  { libraries, minecraftDirectory }: Pick<ResolvedVersion, 'libraries' | 'minecraftDirectory'>,
  options?: InstallerOptions,
) {
  return installResolvedLibrariesTask(libraries, minecraftDirectory, options)
}

export function installResolvedLibrariesTask(libraries: ResolvedLibrary[], folder: MinecraftLocation, options?: InstallerOptions) {
  return new InstallLibraryTask(libraries, MinecraftFolder.from(folder), options).setName('libraries')
}

/** Where to get a library, in the order in which the addresses are tried. */
function resolveLibraryDownloadUrls(library: ResolvedLibrary, { libraryHost, mavenHost = [] }: InstallerOptions): string[] {
  const { path, url } = library.download
  const inMaven = (repository: string) => joinUrl(repository, path)
  return [...new Set(libraryHost?.(library) ?? [...mavenHost.map(inMaven), url, inMaven(MAVEN_CENTRAL)])]
}
