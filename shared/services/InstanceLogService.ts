/** Lists and reads what the game wrote while it ran. A file is known by its name in its folder. */
export interface InstanceLogServiceMethods {
  listLogs(instancePath: string): Promise<string[]>
  /**
   * The text of a log; of a very long one only the end, after a line "[…]". Empty when the file cannot be read, or when nobody
   * has written to it since the given time, in milliseconds since 1970.
   */
  getLogContent(instancePath: string, name: string, since?: number): Promise<string>
  removeLog(instancePath: string, name: string): Promise<void>
  /** Shows the file in the system's file manager. */
  showLog(instancePath: string, name: string): void

  listCrashReports(instancePath: string): Promise<string[]>
  /** Like `getLogContent`. Takes the path that a crashed game reports as well. */
  getCrashReportContent(instancePath: string, nameOrPath: string): Promise<string>
  removeCrashReport(instancePath: string, name: string): Promise<void>
  showCrash(instancePath: string, name: string): void
}
