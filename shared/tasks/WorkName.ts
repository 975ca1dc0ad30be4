/** Name of a task: the key of its text in `locales/`, and the values that fill the text. */
export interface WorkName {
  path: string
  param: Record<string, any>
}
