/** The pictures of a launcher page, each as a file path or an address, for light and dark system colours. */
export interface IconSet {
  icon?: string
  darkIcon?: string
  trayIcon?: string
  darkTrayIcon?: string
  dockIcon?: string
  darkDockIcon?: string
}

/** A launcher page that the main window can show: the built-in one, or one that the user installed. */
export interface LauncherAppManifest {
  name: string
  description: string
  screenshots: string[]
  iconUrls?: IconSet
  /** The page's address. It names the app everywhere. */
  url: string
  iconSets?: IconSet
  minHeight?: number
  minWidth?: number
  defaultHeight?: number
  defaultWidth?: number
  /** Whether the window keeps the proportions of its smallest size. */
  ratio?: boolean
  backgroundColor?: string
  vibrancy?: boolean
}
