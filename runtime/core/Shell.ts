import type { ShortcutOptions } from '#host/DesktopHost'

export interface Shell {
  showItemInFolder(path: string): void
  /** Shows a folder in the system's file manager. Resolves with false if it is missing or cannot be opened. */
  openDirectory(path: string): Promise<boolean>
  openInBrowser(url: string): Promise<boolean>
  /** Creates a shortcut at this path. Resolves with whether that succeeded. */
  createShortcut(path: string, options: ShortcutOptions): Promise<boolean>
}
