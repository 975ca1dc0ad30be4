import type { ThemeFile, ThemeMedia } from '../themes/ThemeFile.ts'

/** Stores the themes of the launcher's windows, with their images, videos, sounds and fonts. */
export interface ThemeServiceMethods {
  /** Returns all themes whose files can be read. */
  getThemes(): Promise<ThemeFile[]>
  getTheme(name: string): Promise<ThemeFile | undefined>
  setTheme(name: string, theme: ThemeFile): Promise<void>
  removeTheme(name: string): Promise<void>
  /** Copies an image, video, sound or font into the themes folder. Replaces a file of the same name. */
  addMedia(path: string): Promise<ThemeMedia>
  /** Deletes an image, video or sound. Fonts are kept. */
  removeMedia(url: string): Promise<void>
  showMediaItemInFolder(url: string): Promise<void>
  /** Writes a theme with its media into an archive. Returns the archive's path, which ends with ".xtheme". */
  exportTheme(theme: ThemeFile, destination: string): Promise<string>
  /** Adds the theme of an archive, without replacing existing themes or media. Returns the theme with its new, unused names. */
  importTheme(path: string): Promise<ThemeFile>
}
