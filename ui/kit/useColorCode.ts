import colors from 'vuetify/util/colors'
import { useTheme } from 'vuetify'

/** Gives the colours of texts by their names: those of the theme, and those of the kit's palette, such as "deepPurple". */
export function useColorCode() {
  const theme = useTheme()

  function getColorCode(name = ''): string {
    // The theme's own colour is a ground for white text. As a text it would be too dark, or too light.
    if (name === 'primary') return 'var(--accent)'
    const palette: Record<string, object> = colors
    const shades: { base?: string } | undefined = palette[name]
    return String(theme.current.value.colors[name] ?? shades?.base ?? '')
  }

  return { getColorCode }
}
