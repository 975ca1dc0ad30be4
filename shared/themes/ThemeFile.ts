/** The folder of all themes, as pages reach its pictures, films, sounds and fonts. */
export const THEME_MEDIA_ADDRESS = 'http://launcher/theme-media/'

/** A file that belongs to a theme. */
export interface ThemeMedia {
  /** `THEME_MEDIA_ADDRESS` and the file's name. */
  url: string
  /** What it is: "image", "video", "audio" or "font". */
  type: string
  mimeType: string
}

/** A theme as it is stored and given to others. */
export interface ThemeFile {
  name: string
  /** Tells themes of this launcher from other files. */
  ui: 'tamblore'
  version: number
  assets?: {
    backgroundImage?: ThemeMedia
    backgroundMusic?: ThemeMedia[]
    font?: ThemeMedia
  }
  /** Hexadecimal colours by name, such as "darkPrimaryColor". */
  colors?: Record<string, string>
  settings?: {
    backgroundType?: string
    backgroundImageFit?: string
    backgroundMusicPlayOrder?: string
    backgroundVolume?: number
    particleMode?: string
    /** These four are in pixels. */
    blur?: number
    blurSidebar?: number
    blurAppBar?: number
    blurCard?: number
    backgroundColorOverlay?: boolean
    fontSize?: number
    dark?: boolean
  }
}
