import type { ShortcutOptions } from '#host/DesktopHost'

/** The folders, the browser and the shortcuts of the user's desktop. */
export interface Shell {
  showItemInFolder(path: string): void
  /** Whether the folder exists and the system opened it. */
  openDirectory(path: string): Promise<boolean>
  openInBrowser(url: string): Promise<boolean>
  /** Writes a file that starts the launcher. Answers whether it did. */
  createShortcut(path: string, options: ShortcutOptions): Promise<boolean>
}
