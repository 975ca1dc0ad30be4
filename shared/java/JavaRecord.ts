export interface JavaRecord {
  /** Path of the Java executable, which is also the id of the runtime. */
  path: string
  /** Version of Java as the runtime prints it, such as "17.0.8". */
  version: string
  majorVersion: number
  /** Whether the Java executable exists and runs. */
  valid: boolean
  /** Architecture for which the runtime was built, such as "x64". Absent until the launcher has determined it. */
  arch?: string
}
