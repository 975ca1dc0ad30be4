/** URL of the folder with the media of all themes, for pages. */
export const THEME_MEDIA_ADDRESS = 'http://launcher/theme-media/'

export interface ThemeMedia {
  /** URL of the media file for pages: `THEME_MEDIA_ADDRESS` and the name of the file. */
  url: string
  /** Kind of the media file: "image", "video", "audio" or "font". */
  type: string
  mimeType: string
}

export interface ThemeFile {
  name: string
  /** Distinguishes themes of this launcher from other JSON files. */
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
    /** Blur radius of the background image in pixels. The next three are those of the sidebar, the app bar and cards. */
    blur?: number
    blurSidebar?: number
    blurAppBar?: number
    blurCard?: number
    backgroundColorOverlay?: boolean
    fontSize?: number
    dark?: boolean
  }
}
