import { createI18n, type DefaultLocaleMessageSchema } from 'vue-i18n'
import { closestLanguage } from '#shared/util/closestLanguage'
import { hasSyntax } from './plainText.ts'

export type Catalogue = DefaultLocaleMessageSchema

/**
 * Finds texts in the selected language, or else in English.
 * @param loaders load the texts of the other languages
 */
export function createMessages(english: Catalogue, loaders: Record<string, () => Promise<Catalogue>>) {
  const languages = ['en', ...Object.keys(loaders)]
  const messages = createI18n({
    legacy: false,
    locale: 'en',
    fallbackLocale: 'en',
    missingWarn: false,
    fallbackWarn: false,
    messageResolver: findText,
    pluralRules: Object.fromEntries(languages.map((language) => [language, chooseCase])),
    messages: { en: english } as Record<string, Catalogue>,
  })
  const texts = messages.global
  let latest: string

  /** Loads and shows a language, or the closest one that exists. After two quick calls, the last one applies. */
  async function showLanguage(wanted: string) {
    latest = wanted
    const language = closestLanguage(wanted, languages) ?? 'en'
    if (!texts.availableLocales.includes(language)) texts.setLocaleMessage(language, await loaders[language]!())
    if (latest === wanted) texts.locale.value = language
  }
  return { messages, languages, showLanguage }
}

/** Returns the text for a key. Replaces the lookup of Vue I18n, which fails for names with spaces and slashes, such as those of mod categories. */
function findText(catalogue: unknown, key: string) {
  let entry: any = catalogue
  for (const name of key.split('.')) {
    if (typeof entry !== 'object' || entry === null || !Object.hasOwn(entry, name)) return null
    entry = entry[name]
  }
  // Vue I18n does not parse a function, which saves time for texts without placeholders.
  return typeof entry === 'string' && !hasSyntax(entry) ? () => entry : entry
}

/**
 * Returns the index of the plural form. Two forms mean one and many; more mean none, one and many. All languages are translated
 * for this rule, which also accepts fractions, such as 1.5 hours. Without a count, the library passes -1, which means one.
 */
function chooseCase(count: number, cases: number): number {
  const isOne = Math.abs(count) === 1
  if (cases <= 2) return isOne ? 0 : cases - 1
  if (count === 0) return 0
  return isOne ? 1 : 2
}
