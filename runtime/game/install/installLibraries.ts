/*
 * Turns resolved libraries into one multiple download, with a list of candidate URLs, a
 * destination and a check for each library. The two exported functions differ only in their input:
 * `installLibrariesTask` takes the libraries and folder out of a version and delegates to
 * `installResolvedLibrariesTask`, which accepts them directly.
 */
import type { ResolvedLibrary, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'
import { getDownloadBaseOptions, type DownloadFileOptions } from '../../network/download/DownloadOptions.ts'
import { joinUrl } from '../../network/download/urls.ts'
import { ZipValidator } from '../../network/download/validators.ts'
import { MAVEN_CENTRAL } from '../../network/services.ts'
import { MinecraftFolder, type MinecraftLocation } from '../versions/MinecraftFolder.ts'
import type { InstallerOptions } from './InstallerOptions.ts'

/** Downloads libraries that are missing or damaged. */
export class InstallLibraryTask extends DownloadMultipleTask {
  constructor(libraries: ResolvedLibrary[], folder: MinecraftFolder, options: InstallerOptions) {
    super(libraries.map((library) => describeDownload(library, folder.getLibraryByPath(library.download.path), options)))
    this.setName('library', { count: libraries.length })
  }
}

/**
 * Without a SHA-1, the file can only be checked for being a readable zip. A size of zero or less
 * counts as unknown and is left out of the expected total.
 */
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

export function installLibrariesTask({ libraries, minecraftDirectory }: Pick<ResolvedVersion, 'libraries' | 'minecraftDirectory'>, options: InstallerOptions) {
  return installResolvedLibrariesTask(libraries, minecraftDirectory, options)
}

export function installResolvedLibrariesTask(libraries: ResolvedLibrary[], folder: MinecraftLocation, options: InstallerOptions) {
  // This name replaces the "library" name that the constructor sets. The constructor's name
  // remains for code that creates the task itself.
  return new InstallLibraryTask(libraries, MinecraftFolder.from(folder), options).setName('libraries')
}

/** URLs of a library, in the order in which they are tried. */
function resolveLibraryDownloadUrls(library: ResolvedLibrary, { libraryHost, mavenHost = [] }: InstallerOptions): string[] {
  const { path, url } = library.download
  const inMaven = (repository: string) => joinUrl(repository, path)
  // A result from `libraryHost` replaces the entire list, and only null or undefined falls back to
  // the default order. The set drops repeated URLs but keeps the first position: with one
  // `mavenHost` and a library whose own URL is already on Maven Central, two URLs remain instead
  // of three.
  return [...new Set(libraryHost?.(library) ?? [...mavenHost.map(inMaven), url, inMaven(MAVEN_CENTRAL)])]
}
