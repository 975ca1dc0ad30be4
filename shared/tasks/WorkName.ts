/** The key of the message that names a task, and its arguments. */
export interface WorkName {
  path: string
  param: Record<string, any>
}
