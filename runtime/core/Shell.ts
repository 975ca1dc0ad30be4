/** The folders, the browser and the shortcuts of the user's desktop. */
export interface Shell {
  showItemInFolder(path: string): void
  /** Whether the folder exists and the system opened it. */
  openDirectory(path: string): Promise<boolean>
  openInBrowser(url: string): Promise<boolean>
  createShortcut(path: string, details: { target: string; args?: string; cwd?: string }): Promise<boolean>
}
