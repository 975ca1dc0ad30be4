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
