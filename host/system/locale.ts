/** The language and the country of the user, such as "de-DE". */
export function getLocale(): string {
  const { locale } = Intl.DateTimeFormat().resolvedOptions()
  if (locale !== 'und') return locale
  // On some systems, the first of the variables for it is set to nothing, which leaves the choice to the others. Node looks no further.
  const { LC_MESSAGES, LANG = '' } = process.env
  return /^[a-z]+(_[A-Z]+)?/.exec(LC_MESSAGES || LANG)?.[0].replace('_', '-') ?? 'en'
}
