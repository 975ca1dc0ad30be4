import type { LibraryEntry } from './VersionManifest.ts'

/** A Java program that an installer of Forge or NeoForge runs to create some of the loader's files. */
export interface InstallProcessor {
  /** Maven coordinate of the jar with the program. */
  jar: string
  /** Maven coordinates of the libraries that the program needs. */
  classpath: string[]
  args: string[]
  /** Digests of the files that the program writes, by path. */
  outputs?: Record<string, string>
  /** Sides, client or server, for which the program has to run. Absent: both. */
  sides?: ('client' | 'server')[]
}

/** `install_profile.json` of an installer of Forge or NeoForge. */
export interface InstallProfile {
  /** Name of the loader, such as "forge" or "NeoForge". */
  profile?: string
  minecraft: string
  /** Id of the version that the installer creates. */
  version: string
  /** Maven coordinate of the loader's main jar. */
  path?: string | null
  libraries: LibraryEntry[]
  processors?: InstallProcessor[]
  /**
   * Variables in the arguments and outputs of processors, where their names stand in braces. A value is a Maven coordinate in
   * brackets, a text in single quotes, or the path of a file in the installer, which begins with "/".
   */
  data?: Record<string, { client: string; server: string }>
}
