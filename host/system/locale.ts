/** The user's language and country, such as "de-DE". */
export function getLocale(): string {
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  if (locale !== 'und') return locale
  // Some systems set `LC_ALL` to an empty text, which should leave the choice to the next variables. Node does not read those.
  const { LC_MESSAGES, LANG = '' } = process.env
  return /^[a-z]+(_[A-Z]+)?/.exec(LC_MESSAGES || LANG)?.[0].replace('_', '-') ?? 'en'
}
