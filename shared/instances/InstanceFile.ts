import type { RuntimeVersions } from './Instance.ts'
import type { InstanceUpstream } from './InstanceUpstream.ts'

/** One file of an instance, and where to get it. */
export interface InstanceFile {
  /** Relative to the instance folder, with "/" between folders. */
  path: string
  /** Digests of the content by their names, such as `sha1` and `crc32`. */
  hashes: Record<string, string>
  /** Addresses in order of preference. */
  downloads?: string[]
  curseforge?: { projectId: number; fileId: number }
  modrinth?: { projectId: string; versionId: string }
  /** In bytes. */
  size?: number
}

/** A file of a modpack, or what the player has taken from a market in its place. */
export interface InstalledFile extends InstanceFile {
  /** What the modpack had put there. */
  original?: InstanceFile
}

/** `instance-lock.json`: the files that the last completed install put into the instance folder. */
export interface InstanceLock {
  version: number
  upstream: InstanceUpstream
  files: InstalledFile[]
  /** When that install completed. */
  mtime: number
}

/**
 * What an installation is: the files of a game that was just made, another version of the modpack that a game came from,
 * files that the player picked in a market, or files that a connected player shares.
 */
export type InstallKind = 'new-game' | 'update' | 'market' | 'friend'

/** What the record of an instance becomes with another version of its modpack. */
export interface ModpackEdit {
  runtime: RuntimeVersions
  modpackVersion?: string
}

/** `.install-profile` and its like for other kinds: an install that has not completed, so that it can go on later. */
export interface InstanceInstallLock extends InstanceLock {
  kind: InstallKind
  /** The paths of the files that are ready. */
  finishedPath: string[]
  /** The paths of the files that it does without. They are known once all others are ready. */
  missingPath?: string[]
  /** The folder that receives every file that the install replaces. */
  backup: string
  /** The folder in which the new files wait until all are there. */
  workspace: string
  /** Of files from a market: those whose place they take. What else is in the instance is none of their business. */
  oldFiles?: InstanceFile[]
  /** Of an update: the paths that the player wants to stay as they are. */
  untouched?: string[]
  /** Of an update: the mods and packs that it would bring, and that the player does not want. */
  declined?: InstanceFile[]
  /** Of an update: it takes effect together with the files. Until then, the game is what it was. */
  edit?: ModpackEdit
}
