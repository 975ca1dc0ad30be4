import colors from 'vuetify/util/colors'
import { useTheme } from 'vuetify'

/** Returns the CSS colour for text by a name of the theme, or of Vuetify's palette, such as "deepPurple". */
export function useColorCode() {
  const theme = useTheme()

  function getColorCode(name = ''): string {
    // "primary" is a background for white text. As the colour of a text it has too little contrast.
    if (name === 'primary') return 'var(--accent)'
    const palette: Record<string, object> = colors
    const shades: { base?: string } | undefined = palette[name]
    return String(theme.current.value.colors[name] ?? shades?.base ?? '')
  }

  return { getColorCode }
}
