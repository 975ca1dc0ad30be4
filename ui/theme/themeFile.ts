import { THEME_MEDIA_ADDRESS, type ThemeFile, type ThemeMedia } from '#shared/themes/ThemeFile'
import { withAlpha } from './colors.ts'
import { DEFAULT_COLORS, THEME_LIMITS, type Theme, type ThemeColors } from './Theme.ts'

/** Formats of the colours that a theme file may contain. Anything else is ignored, as the file may come from someone else. */
const COLOR = /^#([\da-f]{6}|[\da-f]{8})$/i
function isOwnMedia(media?: ThemeMedia) {
  const url = typeof media?.url === 'string' ? media.url : ''
  // The rest of the URL has to be a plain file name: "../a" would lead to any file.
  return url.startsWith(THEME_MEDIA_ADDRESS) && !/[/\\]/.test(url.slice(THEME_MEDIA_ADDRESS.length))
}

export function serializeTheme(theme: Theme): ThemeFile {
  const { name, colors, backgroundImage, backgroundMusic, font, blur } = theme
  return {
    name,
    ui: 'tamblore',
    version: 1,
    assets: { backgroundImage, backgroundMusic, font },
    colors,
    settings: {
      backgroundType: theme.backgroundType,
      backgroundImageFit: theme.backgroundImageFit,
      backgroundMusicPlayOrder: theme.backgroundMusicPlayOrder,
      backgroundVolume: theme.backgroundVolume,
      particleMode: theme.particleMode,
      blur: blur.background,
      blurSidebar: blur.sideBar,
      blurAppBar: blur.appBar,
      blurCard: blur.card,
      backgroundColorOverlay: theme.backgroundColorOverlay,
      fontSize: theme.fontSize,
      dark: theme.dark,
    },
  }
}

/** Reads theme files of all versions. Missing values and those of a wrong type are replaced or left out. */
export function deserializeTheme(file: ThemeFile): Theme {
  const [assets, colors, settings] = [file.assets ?? {}, file.colors ?? {}, file.settings ?? {}]
  const number = (value: unknown, [least, most]: readonly [number, number]) =>
    Number.isFinite(value) ? Math.min(most, Math.max(least, value as number)) : undefined
  const text = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
  const media = (value?: ThemeMedia) => (isOwnMedia(value) ? value : undefined)
  const color = ([key, color]: [string, string]) => [key, COLOR.test(colors[key] ?? '') ? colors[key] : color]
  return {
    name: text(file.name) ?? 'default',
    dark: typeof settings.dark === 'boolean' ? settings.dark : undefined,
    colors: Object.fromEntries(Object.entries(DEFAULT_COLORS).map(color)),
    backgroundType: text(settings.backgroundType) ?? 'none',
    backgroundImage: media(assets.backgroundImage),
    backgroundImageFit: text(settings.backgroundImageFit) ?? 'cover',
    backgroundColorOverlay: settings.backgroundColorOverlay === true,
    backgroundVolume: number(settings.backgroundVolume, THEME_LIMITS.volume) ?? 1,
    particleMode: text(settings.particleMode),
    backgroundMusic: Array.isArray(assets.backgroundMusic) ? assets.backgroundMusic.filter(isOwnMedia) : [],
    backgroundMusicPlayOrder: text(settings.backgroundMusicPlayOrder) ?? 'sequential',
    font: media(assets.font),
    // 0 means the launcher's own font size.
    fontSize: number(settings.fontSize || undefined, THEME_LIMITS.fontSize),
    blur: {
      background: number(settings.blur, THEME_LIMITS.blur),
      card: number(settings.blurCard, THEME_LIMITS.blur),
      appBar: number(settings.blurAppBar, THEME_LIMITS.blur),
      sideBar: number(settings.blurSidebar, THEME_LIMITS.blur),
    },
  }
}

/** Adds the alpha channel to the colours of surfaces. Themes of the first releases have none. */
export function completeSurfaces(theme: Theme): Theme {
  const complete = ([key, color]: [string, string]) => [key, /(BarColor|Background|CardColor)$/.test(key) ? withAlpha(color) : color]
  return { ...theme, colors: Object.fromEntries(Object.entries(theme.colors).map(complete)) as ThemeColors }
}

/**
 * Converts the theme that older releases have kept in the window's local storage to a current file.
 * @param isSystemDark decides for a theme that follows the system
 */
export function readLegacyTheme(storage: Storage, isSystemDark: boolean): ThemeFile | undefined {
  const themes = JSON.parse(storage.getItem('themes') ?? '{}')
  const record = themes[storage.getItem('selectedThemeName') ?? 'default']
  const mode = storage.getItem('darkTheme')
  const dark = mode === 'dark' || (mode === 'system' && isSystemDark)
  return record && { name: record.name, ui: 'tamblore', version: 0, assets: record, colors: record.colors, settings: { ...record, dark } }
}
