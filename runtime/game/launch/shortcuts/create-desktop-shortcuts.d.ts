/**
 * Types the package's default export, which takes one shortcut description per system and reports
 * problems through a callback.
 */
declare module 'create-desktop-shortcuts' {
  interface Shortcut {
    filePath: string
    outputPath?: string
    name?: string
    icon?: string
    arguments?: string
  }

  /** Answers whether the shortcut was written. */
  export default function createDesktopShortcut(options: {
    windows?: Shortcut
    linux?: Shortcut
    customLogger?: (problem: string) => void
  }): boolean
}
