/** One Java runtime of this machine. */
export interface JavaRecord {
  /** The path of the executable; it identifies the runtime. */
  path: string
  /** As the runtime prints it, such as "17.0.8". */
  version: string
  majorVersion: number
  /** Whether the executable is still there and answers. */
  valid: boolean
  /** The processor it was built for, such as "x64"; absent until it has been found out. */
  arch?: string
}
