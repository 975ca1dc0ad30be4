/**
 * Reasons why a folder cannot hold the game data.
 * - `bad`: the folder belongs to the system or the launcher, or cannot be written
 * - `invalidchar`: the path contains a character that the game or its tools do not support
 * - `nondictionary`: the path is not a folder
 * - `noperm`: the user lacks the permission to write there
 * - `exists`: the folder has other content
 * - `readonly`: the disk is currently read-only
 * - `missing`: the games were there, but the folder is gone or empty
 */
export type DirectoryProblem = 'bad' | 'invalidchar' | 'nondictionary' | 'noperm' | 'exists' | 'readonly' | 'missing'

/** Whether a problem rules out the folder. Other content (`exists`) does not: the launcher only adds folders of its own. */
export const isRefused = (problem?: DirectoryProblem) => !!problem && problem !== 'exists'

export interface Drive {
  filesystem: string
  blocks: number
  used: number
  available: number
  /** Used share of the drive's space, such as "24%". On Windows, the size of the drive in bytes. */
  capacity: string | number
  /** Mount point of the drive, or its name, such as "C:". */
  mounted: string
}

/** Choices on the setup page at the first start. */
export interface SetupPreset {
  locale: string
  /** Folder of the official launcher. */
  minecraftPath: string
  defaultPath: string
  /** Drives that can hold the game data, each with a suggested folder. */
  drives: (Drive & { selectedPath: string })[]
}

/** Progress of moving the game data. `progress` is the number of finished entries, `from` and `to` are the paths of the current one. */
export interface MigrationProgress {
  from: string
  to: string
  progress: number
  total: number
  /** Reason why the move failed. All entries are then moved back. */
  error?: unknown
}
