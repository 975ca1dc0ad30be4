/** The files of a player that a task works on. */
export interface FileUse {
  /** What has to stay as it is until the task has ended. */
  reads?: string[]
  /** What the task adds, replaces, moves or deletes. */
  changes?: string[]
  /** Folders in which something new appears once it is whole, under a free name. What lies there is anybody's meanwhile. */
  adds?: string[]
  /** Whether the next start ends by itself what the end of this one has cut off. */
  isTakenUp?: boolean
}
