export interface ProjectFile {
  /** Absolute path of the file. Empty for a resource pack that is part of the game or of a mod. */
  path: string
  /** Whether the game uses the file. */
  enabled: boolean
  /** Version of the mod or pack. Empty if the file does not contain it. */
  version: string
  /** Time of the file's last change, in ms since 1970. */
  mtime: number
  /** Size of the file, in bytes. */
  size?: number
  /** SHA-1 of the file's content. Empty for folders. */
  hash?: string
  /** Market project and version from which the file comes, as far as they are known. */
  modrinth?: { projectId: string; versionId: string }
  curseforge?: { projectId: number; fileId: number }
}

/**
 * Sorts old versions of files that are being replaced. `known` files can be downloaded from a market again, so they can be deleted. `own`
 * files cannot, so they may only be disabled.
 */
export const sortReplaced = <File extends ProjectFile>(files: File[]) => ({
  known: files.filter(({ modrinth, curseforge }) => modrinth ?? curseforge),
  own: files.filter(({ modrinth, curseforge, enabled }) => enabled && !modrinth && !curseforge),
})
