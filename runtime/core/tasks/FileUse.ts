/** The files of a player that a task works on. */
export interface FileUse {
  /** What has to stay as it is until the task has ended. */
  reads?: string[]
  /** What the task adds, replaces, moves or deletes. */
  changes?: string[]
  /** Whether the next start ends by itself what the end of this one has cut off. */
  isTakenUp?: boolean
}
