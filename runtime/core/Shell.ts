import type { ShortcutOptions } from '#host/DesktopHost'

/** Opens folders and web pages, and creates shortcuts, with the user's desktop. */
export interface Shell {
  showItemInFolder(path: string): void
  /** Resolves with false if the folder is missing or cannot be opened. */
  openDirectory(path: string): Promise<boolean>
  openInBrowser(url: string): Promise<boolean>
  /** Creates a shortcut to the launcher. Resolves with whether that succeeded. */
  createShortcut(path: string, options: ShortcutOptions): Promise<boolean>
}
