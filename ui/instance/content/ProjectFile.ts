/** What the pages of an instance need to know of a mod, a pack or a world on the disk, whichever of them it is. */
export interface ProjectFile {
  /** Absolute. Empty for what comes with the game. */
  path: string
  /** Whether the game uses it. */
  enabled: boolean
  /** Empty when the file does not tell. */
  version: string
  /** Milliseconds since 1970. */
  mtime: number
  /** In bytes. */
  size?: number
  /** The SHA-1 of the content. Empty for what has none, such as a folder. */
  hash?: string
  /** Where the file comes from, as far as that is known. */
  modrinth?: { projectId: string; versionId: string }
  curseforge?: { projectId: number; fileId: number }
}

/**
 * What becomes of old versions when a new one takes their place. What no market knows is the player's own and could not be
 * had again, so it is at most switched off.
 */
export const sortReplaced = <File extends ProjectFile>(files: File[]) => ({
  known: files.filter(({ modrinth, curseforge }) => modrinth ?? curseforge),
  own: files.filter(({ modrinth, curseforge, enabled }) => enabled && !modrinth && !curseforge),
})
