/**
 * Why a folder cannot hold the game data.
 * - `bad`: a place that belongs to the system or to the program, or one that cannot be written
 * - `invalidchar`: the path holds a character that the game or its tools cannot deal with
 * - `nondictionary`: it is not a folder
 * - `noperm`: the user may not write there
 * - `exists`: it holds something else
 * - `readonly`: its disk can only be read now
 * - `missing`: the games were there, and the folder is gone or empty
 */
export type DirectoryProblem = 'bad' | 'invalidchar' | 'nondictionary' | 'noperm' | 'exists' | 'readonly' | 'missing'

/** Whether the game data cannot go there. To what lies in a folder already, the launcher only adds folders of its own. */
export const isRefused = (problem?: DirectoryProblem) => !!problem && problem !== 'exists'

export interface Drive {
  filesystem: string
  blocks: number
  used: number
  available: number
  /** The used share, such as "24%"; in bytes where the system tells no more. */
  capacity: string | number
  /** Its place in the file system, or its name, such as "C:". */
  mounted: string
}

/** What the setup page offers on a first start. */
export interface SetupPreset {
  locale: string
  /** The folder that the game's own launcher uses. */
  minecraftPath: string
  defaultPath: string
  /** Each drive that can take the game data, with the folder to propose on it. */
  drives: (Drive & { selectedPath: string })[]
}

/** How far a move of the game data is: the entry on its way, and how many are done. */
export interface MigrationProgress {
  from: string
  to: string
  progress: number
  total: number
  /** Why the move has failed; then everything goes back to where it was. */
  error?: unknown
}
