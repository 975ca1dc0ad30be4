/**
 * Finds the language that a person who reads `wanted` can read: the same one, or the same as written in another region.
 * A system in Mexico ("es-MX") gets "es-ES", one in Hong Kong ("zh-HK") gets "zh-TW".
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
    return undefined // Settings files can hold anything.
  }
}
