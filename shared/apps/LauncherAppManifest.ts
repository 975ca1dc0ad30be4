/** Icons for light and dark system colours, as file paths or URLs. */
export interface IconSet {
  icon?: string
  darkIcon?: string
  trayIcon?: string
  darkTrayIcon?: string
  dockIcon?: string
  darkDockIcon?: string
}

/** A page that the main window can show as the launcher: the built-in one, or one that the user installed. */
export interface LauncherAppManifest {
  name: string
  description: string
  screenshots: string[]
  iconUrls?: IconSet
  /** URL of the page, which is also its id. */
  url: string
  iconSets?: IconSet
  minHeight?: number
  minWidth?: number
  defaultHeight?: number
  defaultWidth?: number
  /** Whether the window keeps the aspect ratio of its minimum size. */
  ratio?: boolean
  backgroundColor?: string
  vibrancy?: boolean
}
