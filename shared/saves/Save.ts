/** What a world's own files tell about it. */
export interface SaveSummary {
  /** The game type: survival 0, creative 1, adventure 2, spectator 3. */
  mode: number
  levelName: string
  gameVersion: string
  difficulty: number
  cheat: boolean
  /** In game ticks. */
  time: number
  /** Milliseconds since 1970. */
  lastPlayed: number
  /** How many there are. */
  advancements: number
}

/** A world in a folder, without a look into its files. */
export interface InstanceSaveHeader {
  /** The absolute path of the world's folder; it identifies the world. */
  path: string
  /** The name of the instance folder; empty for a world in the shared folder. */
  instanceName: string
  /** The name of the world's folder. */
  name: string
  /** Where the world's folder leads to if it is a link. */
  linkTo?: string
  icon: string
}

export interface InstanceSaveMetadata extends InstanceSaveHeader, SaveSummary {
  curseforge?: { projectId: number; fileId: number }
}
