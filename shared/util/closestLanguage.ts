/**
 * Finds the language closest to `wanted`: the same one, or one with the same language and script from another region. "es-MX" gives
 * "es-ES", "zh-HK" gives "zh-TW".
 */
export function closestLanguage(wanted: string, languages: readonly string[]): string | undefined {
  if (languages.includes(wanted)) return wanted
  const script = scriptOf(wanted)
  return script && languages.find((language) => scriptOf(language) === script)
}

function scriptOf(code: string): string | undefined {
  try {
    const { language, script } = new Intl.Locale(code).maximize()
    return `${language}-${script}`
  } catch {
    return undefined // Settings files may contain invalid codes.
  }
}
