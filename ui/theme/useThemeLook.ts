import { computed, watch, watchEffect, type Ref } from 'vue'
import { uiKit } from '../kit/uiKit.ts'
import { isDark, isSameColor, layOver } from './colors.ts'
import { type ColorName, DEFAULT_COLORS, type Theme, type ThemeColors } from './Theme.ts'

const KIT_COLORS: Record<string, ColorName> = {
  primary: 'PrimaryColor',
  background: 'Background',
  surface: 'CardColor',
  info: 'InfoColor',
  error: 'ErrorColor',
  warning: 'WarningColor',
  success: 'SuccessColor',
}

/** Applies a theme to the window. Where the theme has the default value, the launcher keeps its own look. */
export function useThemeLook(theme: Ref<Theme>) {
  const { themes, change, global } = uiKit.theme
  const copyColors = (mode: string) => ({ ...themes.value[mode]!.colors }) as Record<string, string>
  const ownColors = { dark: copyColors('dark'), light: copyColors('light') }
  const root = document.documentElement.style

  const getColor = (mode: 'dark' | 'light', name: ColorName) => {
    const key: keyof ThemeColors = `${mode}${name}`
    return isSameColor(theme.value.colors[key], DEFAULT_COLORS[key]) ? undefined : theme.value.colors[key]
  }
  watchEffect(() => {
    for (const mode of ['dark', 'light'] as const) {
      const own = ownColors[mode]
      const ground = layOver(own.background!, getColor(mode, 'Background') ?? own.background!)
      for (const [name, color] of Object.entries(KIT_COLORS)) {
        // Make the theme's colours opaque, as menus and dialogs use them, too.
        themes.value[mode]!.colors[name] = layOver(ground, getColor(mode, color) ?? own[name]!)
      }
    }
  })
  watchEffect(() => {
    const { dark } = theme.value
    change(dark === undefined ? 'system' : dark ? 'dark' : 'light')
  })
  const mode = computed(() => (global.current.value.dark ? 'dark' : 'light'))
  watchEffect(() => {
    root.setProperty('--color-accent', getColor(mode.value, 'AccentColor') ?? null)
    root.setProperty('--color-sidebar-bg', getColor(mode.value, 'SideBarColor') ?? null)
    root.setProperty('--color-appbar-bg', getColor(mode.value, 'AppBarColor') ?? null)
    root.fontSize = theme.value.fontSize ? `${theme.value.fontSize}px` : ''
  })

  watch(
    () => theme.value.font?.url,
    (url, _, onCleanup) => {
      if (!url) return
      const font = new FontFace('custom', `url(${JSON.stringify(url)})`)
      document.fonts.add(font)
      onCleanup(() => document.fonts.delete(font))
    },
    { immediate: true },
  )

  /** Returns the mode, dark or light, whose text is readable on the first of these colours that the theme sets. Undefined if it sets none of them. */
  const findModeOn = (...names: ColorName[]) =>
    computed(() => {
      const color = names.map((name) => getColor(mode.value, name)).find(Boolean)
      return color && (isDark(layOver(ownColors[mode.value].background!, color)) ? 'dark' : 'light')
    })
  return { sideBarMode: findModeOn('SideBarColor'), appBarMode: findModeOn('AppBarColor', 'Background') }
}
