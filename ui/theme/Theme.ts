import type { ThemeMedia } from '#shared/themes/ThemeFile'

/** In older themes these are the colours of the launcher itself. Here they stand for "as the launcher looks". */
export const DEFAULT_COLORS = {
  lightAppBarColor: '#e0e0e0FF',
  lightSideBarColor: '#FFFFFFFF',
  darkAppBarColor: '#111111FF',
  darkSideBarColor: '#11111166',
  darkPrimaryColor: '#4caf50',
  darkBackground: '#121212A5',
  darkInfoColor: '#2196F3',
  darkErrorColor: '#FF5252',
  darkWarningColor: '#FB8C00',
  darkSuccessColor: '#4CAF50',
  darkAccentColor: '#00e676',
  darkCardColor: '#0c0c0ccc',
  lightPrimaryColor: '#1976D2',
  lightBackground: '#FFFFFF',
  lightInfoColor: '#2196F3',
  lightErrorColor: '#FF5252',
  lightWarningColor: '#FB8C00',
  lightSuccessColor: '#4CAF50',
  lightAccentColor: '#82B1FF',
  lightCardColor: '#e0e0e080',
}

export type ThemeColors = typeof DEFAULT_COLORS
/** A colour without the mode in which it holds. */
export type ColorName = keyof ThemeColors extends infer Key ? (Key extends `dark${infer Name}` ? Name : never) : never

/** How the windows look and sound. */
export interface Theme {
  /** Also the name of its file. */
  name: string
  /** Without it the windows are dark or light as the settings say. */
  dark?: boolean
  colors: ThemeColors
  backgroundType: string
  backgroundImage?: ThemeMedia
  backgroundImageFit: string
  /** Whether the background's colour lies over its picture. */
  backgroundColorOverlay?: boolean
  /** Of a film in the background, from 0 to 1. */
  backgroundVolume?: number
  particleMode?: string
  backgroundMusic: ThemeMedia[]
  backgroundMusicPlayOrder: string
  font?: ThemeMedia
  /** In pixels. */
  fontSize?: number
  /** How far what lies behind these is blurred, in pixels. */
  blur: { background?: number; card?: number; appBar?: number; sideBar?: number }
}

/** The least and the most of each number. Beyond these, nobody could read or hit what leads back to the settings. */
export const THEME_LIMITS = { fontSize: [12, 24], blur: [0, 64], volume: [0, 1] } as const

export const getDefaultTheme = (): Theme => ({
  name: 'default',
  colors: { ...DEFAULT_COLORS },
  backgroundType: 'none',
  backgroundImageFit: 'cover',
  backgroundColorOverlay: true,
  backgroundVolume: 1,
  backgroundMusic: [],
  backgroundMusicPlayOrder: 'sequential',
  fontSize: 16,
  blur: { background: 3, card: 20, appBar: 3, sideBar: 3 },
})
