import type { ThemeMedia } from '#shared/themes/ThemeFile'

/** The launcher's colours in older themes. A theme with one of these values uses the launcher's current colour. */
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
/** Name of a theme's colour without "dark" or "light" in front. */
export type ColorName = keyof ThemeColors extends infer Key ? (Key extends `dark${infer Name}` ? Name : never) : never

export interface Theme {
  /** Name of the theme and of its file. */
  name: string
  /** Whether the theme is dark. If undefined, the settings decide. */
  dark?: boolean
  colors: ThemeColors
  backgroundType: string
  backgroundImage?: ThemeMedia
  backgroundImageFit: string
  backgroundColorOverlay?: boolean
  /** Volume of a video in the background, from 0 to 1. */
  backgroundVolume?: number
  particleMode?: string
  backgroundMusic: ThemeMedia[]
  backgroundMusicPlayOrder: string
  font?: ThemeMedia
  /** Font size, in pixels. */
  fontSize?: number
  /** Blur of the content behind each part of the window, in pixels. */
  blur: { background?: number; card?: number; appBar?: number; sideBar?: number }
}

/** Minimum and maximum of each number in a theme. Beyond these, users could not read or click their way back to the settings. */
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
