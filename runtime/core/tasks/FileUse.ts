/** The user's files that a task works on. */
export interface FileUse {
  /** Paths that must not change until the task has ended. */
  reads?: string[]
  /** Paths that the task adds, replaces, moves or deletes. */
  changes?: string[]
  /** Folders in which the task creates something under a free name. Other tasks may use the folders' contents meanwhile. */
  adds?: string[]
  /** Whether the next start of the launcher completes the task by itself if it was interrupted. */
  isTakenUp?: boolean
}
