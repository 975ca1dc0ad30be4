/** Lists, reads and deletes the game's logs and crash reports. The id of a file is its name in its folder. */
export interface InstanceLogServiceMethods {
  listLogs(instancePath: string): Promise<string[]>
  /**
   * Returns the text of a log. In a very long one, the line "[…]" replaces the middle. Returns an empty text if the file cannot
   * be read, or has not changed after `since`, in ms since 1970.
   */
  getLogContent(instancePath: string, name: string, since?: number): Promise<string>
  removeLog(instancePath: string, name: string): Promise<void>
  /** Shows a log in the system's file manager. */
  showLog(instancePath: string, name: string): void

  listCrashReports(instancePath: string): Promise<string[]>
  /** Returns the text of a crash report, given by its name or by the path that a crashed game reports. */
  getCrashReportContent(instancePath: string, nameOrPath: string): Promise<string>
  removeCrashReport(instancePath: string, name: string): Promise<void>
  showCrash(instancePath: string, name: string): void
}
