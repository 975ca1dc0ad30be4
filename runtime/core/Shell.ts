import type { ShortcutOptions } from '#host/DesktopHost'

export interface Shell {
  showItemInFolder(path: string): void
  /** Resolves with false if the folder is missing or cannot be opened. */
  openDirectory(path: string): Promise<boolean>
  openInBrowser(url: string): Promise<boolean>
  /** Resolves with whether the shortcut was created. */
  createShortcut(path: string, options: ShortcutOptions): Promise<boolean>
}
