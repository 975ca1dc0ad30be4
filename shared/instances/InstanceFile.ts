import type { RuntimeVersions } from './Instance.ts'
import type { InstanceUpstream } from './InstanceUpstream.ts'

export interface InstanceFile {
  /** Path of the file relative to the instance folder, with "/" as separator. */
  path: string
  /** Digests of the file's content by their names, such as `sha1` and `crc32`. */
  hashes: Record<string, string>
  /** Download URLs of the file, in order of preference. */
  downloads?: string[]
  curseforge?: { projectId: number; fileId: number }
  modrinth?: { projectId: string; versionId: string }
  /** Size of the file, in bytes. */
  size?: number
}

/** A file as the instance has it, or will have it: `path` tells where it is there. */
export interface InstalledFile extends InstanceFile {
  /** The file as its source has it, with its path there. Only set if the user has switched the mod on or off, or taken another version from a market. */
  original?: InstanceFile
  /** Whether the player had the mod from elsewhere before a friend shared it. It then stays when the friend no longer has it, or switches it off. */
  isOwn?: boolean
}

/** Content of `instance-lock.json`: the files of the last completed installation. */
export interface InstanceLock {
  version: number
  upstream: InstanceUpstream
  files: InstalledFile[]
  /** End of the installation, in ms since 1970. */
  mtime: number
}

/**
 * What is installed: the first files of a new instance, another version of its modpack, files from a market, or files that
 * another player shares.
 */
export type InstallKind = 'new-game' | 'update' | 'market' | 'friend'

/** Changes of the instance's settings that come with another version of its modpack. */
export interface ModpackEdit {
  runtime: RuntimeVersions
  modpackVersion?: string
}

/** Content of `.install-profile` and similar files: an installation that has not completed, and can be resumed. */
export interface InstanceInstallLock extends InstanceLock {
  kind: InstallKind
  /** Id of the friend who shares the files. A new game can come from a friend, too. Not stored, as the URLs of the files contain it. */
  friend?: string
  finishedPath: string[]
  /** Paths of the files that could not be downloaded from any source. Known once all others are ready. */
  missingPath?: string[]
  /** Folder to which the installation moves files of the user that it replaces or removes. */
  backup: string
  /** Folder in which the installation keeps the new files until all of them are ready. */
  workspace: string
  /** Installed files that the new files from a market replace. */
  oldFiles?: InstanceFile[]
  /** Paths of new files that the user does not take, and of present files that they keep. */
  untouched?: string[]
  /** Changes of the instance's settings, applied together with the files of an update. */
  edit?: ModpackEdit
}
