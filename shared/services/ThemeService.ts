import type { ThemeFile, ThemeMedia } from '../themes/ThemeFile.ts'

/** Keeps the themes of the launcher's windows, and the files that they show and play. */
export interface ThemeServiceMethods {
  /** Files that cannot be read are left out. */
  getThemes(): Promise<ThemeFile[]>
  getTheme(name: string): Promise<ThemeFile | undefined>
  setTheme(name: string, theme: ThemeFile): Promise<void>
  removeTheme(name: string): Promise<void>
  /** Copies a picture, a film, a sound or a font to the themes; a file of the same name is replaced. */
  addMedia(path: string): Promise<ThemeMedia>
  /** Deletes a picture, a film or a sound. Fonts stay. */
  removeMedia(url: string): Promise<void>
  showMediaItemInFolder(url: string): Promise<void>
  /** Packs a theme with its files into an archive, and gives the archive's path, which ends with ".xtheme". */
  exportTheme(theme: ThemeFile, destination: string): Promise<string>
  /** Adds the theme of an archive. It replaces none, nor their files: what is answered bears the names that were free. */
  importTheme(path: string): Promise<ThemeFile>
}
