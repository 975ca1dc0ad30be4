export interface ProjectFile {
  /** Absolute path. Empty for content that is part of the game. */
  path: string
  /** Whether the game uses the file. */
  enabled: boolean
  /** Empty if the file does not contain its version. */
  version: string
  /** Time of the last change, in ms since 1970. */
  mtime: number
  /** Size in bytes. */
  size?: number
  /** SHA-1 of the content. Empty for folders. */
  hash?: string
  /** Project and version from which the file comes, as far as they are known. */
  modrinth?: { projectId: string; versionId: string }
  curseforge?: { projectId: number; fileId: number }
}

/**
 * Splits the old versions of files that are being replaced. `known` ones can be downloaded from a market again, so they can be deleted.
 * `own` ones cannot, so they may only be disabled.
 */
export const sortReplaced = <File extends ProjectFile>(files: File[]) => ({
  known: files.filter(({ modrinth, curseforge }) => modrinth ?? curseforge),
  own: files.filter(({ modrinth, curseforge, enabled }) => enabled && !modrinth && !curseforge),
})
