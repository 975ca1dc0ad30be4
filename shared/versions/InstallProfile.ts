import type { LibraryEntry } from './VersionManifest.ts'

/** A Java program that produces some of the files of a mod loader. */
export interface InstallProcessor {
  /** The coordinate of the jar that holds the program. */
  jar: string
  /** The coordinates of the libraries that the program needs. */
  classpath: string[]
  args: string[]
  /** The digest of each file that the program writes, by path. */
  outputs?: Record<string, string>
  /** Where the program is needed; everywhere when left out. */
  sides?: ('client' | 'server')[]
}

/** How an installer of Forge or NeoForge does its work: the file install_profile.json. */
export interface InstallProfile {
  /** The name of the loader, such as "forge" or "NeoForge". */
  profile?: string
  minecraft: string
  /** The id of the version that is installed. */
  version: string
  /** The coordinate of the loader's main jar. */
  path?: string | null
  libraries: LibraryEntry[]
  processors?: InstallProcessor[]
  /**
   * What the processors' arguments and outputs name in braces: a coordinate in brackets, a text in single quotes, or the
   * path of a file in the installer, which begins with "/".
   */
  data?: Record<string, { client: string; server: string }>
}
