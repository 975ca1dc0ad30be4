import { computed, type InjectionKey, type Ref } from 'vue'
import type { Settings } from '#shared/state/Settings'
import { uiKit } from '../kit/uiKit.ts'
import { type ColorName, DEFAULT_COLORS, type Theme, type ThemeColors } from './Theme.ts'
import { useStoredTheme } from './useStoredTheme.ts'
import { useThemeLook } from './useThemeLook.ts'

type ThemeModel = ReturnType<typeof useTheme>
export const kTheme: InjectionKey<ThemeModel> = Symbol('theme')

/** The selected theme, each value of which can be set. Changes are saved, and then also shown by other windows. */
export function useTheme(settings: Ref<Pick<Settings, 'theme' | 'themeSet'> | undefined>) {
  const stored = useStoredTheme()
  const { currentTheme, change, save } = stored
  const current = uiKit.theme.global.current
  const barModes = useThemeLook(currentTheme)

  const value = <Key extends keyof Theme>(key: Key, absent: NonNullable<Theme[Key]>) =>
    computed({ get: () => currentTheme.value[key] ?? absent, set: (value) => change((theme) => (theme[key] = value)) })
  const blur = (key: keyof Theme['blur'], absent: number) =>
    computed({ get: () => currentTheme.value.blur[key] ?? absent, set: (value) => change((theme) => (theme.blur[key] = value)) })
  const color = (name: ColorName) => {
    const key = (): keyof ThemeColors => `${current.value.dark ? 'dark' : 'light'}${name}`
    return computed({ get: () => currentTheme.value.colors[key()], set: (value) => change(({ colors }) => (colors[key()] = value)) })
  }

  /** Dark, light or that of the system. An imported theme has its own mode, until the user selects another one. */
  const mode = computed<Settings['theme']>({
    get() {
      const { dark } = currentTheme.value
      return dark === undefined ? (settings.value?.theme ?? 'system') : dark ? 'dark' : 'light'
    },
    set(mode) {
      settings.value?.themeSet(mode)
      if (currentTheme.value.dark === undefined) return
      change((theme) => (theme.dark = undefined))
      // Save the theme without a delay, so that the other windows change at the same time.
      void save()
    },
  })
  const isDark = computed({ get: () => current.value.dark, set: (dark) => (mode.value = dark ? 'dark' : 'light') })

  function resetToDefault() {
    const mode = current.value.dark ? 'dark' : 'light'
    const own = Object.entries(DEFAULT_COLORS).filter(([key]) => key.startsWith(mode))
    change(({ colors }) => Object.assign(colors, Object.fromEntries(own)))
  }

  return {
    ...stored,
    mode,
    isDark,
    ...barModes,
    backgroundType: value('backgroundType', 'none'),
    backgroundColorOverlay: value('backgroundColorOverlay', false),
    backgroundImageFit: value('backgroundImageFit', 'cover'),
    backgroundImage: computed(() => currentTheme.value.backgroundImage),
    backgroundMusic: computed(() => currentTheme.value.backgroundMusic),
    particleMode: value('particleMode', 'push'),
    volume: value('backgroundVolume', 0),
    font: computed(() => currentTheme.value.font),
    fontSize: value('fontSize', 16),
    blur: blur('background', 0),
    blurCard: blur('card', 22),
    blurSidebar: blur('sideBar', 4),
    blurAppBar: blur('appBar', 4),
    appBarColor: color('AppBarColor'),
    sideBarColor: color('SideBarColor'),
    primaryColor: color('PrimaryColor'),
    backgroundColor: color('Background'),
    infoColor: color('InfoColor'),
    errorColor: color('ErrorColor'),
    warningColor: color('WarningColor'),
    successColor: color('SuccessColor'),
    accentColor: color('AccentColor'),
    cardColor: color('CardColor'),
    resetToDefault,
    /** Writes the theme to a file. The file also says whether the theme is dark now, so that it looks the same for others. */
    exportTheme: (destination: string) => stored.exportTheme({ ...currentTheme.value, dark: current.value.dark }, destination),
  }
}
