/** Data from a world's `level.dat` and its advancements. */
export interface SaveSummary {
  /** Game mode: 0 survival, 1 creative, 2 adventure, 3 spectator. */
  mode: number
  levelName: string
  gameVersion: string
  difficulty: number
  cheat: boolean
  /** Age of the world, in game ticks. */
  time: number
  /** Time at which the world was last played, in ms since 1970. */
  lastPlayed: number
  advancements: number
}

/** A world's folder. Its files have not been read. */
export interface InstanceSaveHeader {
  /** Absolute path of the world's folder, which is also the id of the world. */
  path: string
  /** Name of the instance folder. Empty for a world in the shared folder. */
  instanceName: string
  /** Name of the world's folder. */
  name: string
  /** Target of the world's folder if it is a link. */
  linkTo?: string
  icon: string
}

export interface InstanceSaveMetadata extends InstanceSaveHeader, SaveSummary {
  curseforge?: { projectId: number; fileId: number }
}
