import { createI18n, type DefaultLocaleMessageSchema } from 'vue-i18n'
import { closestLanguage } from '#shared/util/closestLanguage'
import { hasSyntax } from './plainText.ts'

/** The texts of one language: groups of texts, each text under its own name. */
export type Catalogue = DefaultLocaleMessageSchema

/**
 * Looks texts up in the chosen language, then in English.
 *
 * @param loaders load the texts of each other language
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

  /** Shows a language, or the closest that there is, once its texts are loaded. Of two quick choices the last one stays. */
  async function showLanguage(wanted: string) {
    latest = wanted
    const language = closestLanguage(wanted, languages) ?? 'en'
    if (!texts.availableLocales.includes(language)) texts.setLocaleMessage(language, await loaders[language]!())
    if (latest === wanted) texts.locale.value = language
  }
  return { messages, languages, showLanguage }
}

/** The library's own look-up fails at names with blanks and slashes, which categories of mods have. */
function findText(catalogue: unknown, key: string) {
  let entry: any = catalogue
  for (const name of key.split('.')) {
    if (typeof entry !== 'object' || entry === null || !Object.hasOwn(entry, name)) return null
    entry = entry[name]
  }
  // A plain text comes as a function, or the library would first read it through for what is to be filled in.
  return typeof entry === 'string' && !hasSyntax(entry) ? () => entry : entry
}

/**
 * Which case of a plural to show: of two, one or many; of more, none, one or many. Every language is written for this
 * rule, and it takes fractions, such as 1.5 hours. Without a count the library passes -1, which means one thing.
 */
function chooseCase(count: number, cases: number): number {
  const isOne = Math.abs(count) === 1
  if (cases <= 2) return isOne ? 0 : cases - 1
  if (count === 0) return 0
  return isOne ? 1 : 2
}
