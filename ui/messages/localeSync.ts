import { watch } from 'vue'
import { uiKit } from '../kit/uiKit.ts'
import { keepLanguage } from './firstLanguage.ts'
import { translateKit } from './translateKit.ts'
import { pageMessages, showLanguage } from './pageMessages.ts'

/** Vuetify's names for the languages in which it has texts of its own. */
const KIT_LANGUAGES: Record<string, string> = { 'zh-CN': 'zhHans', ru: 'ru' }

/**
 * Keeps the language of a window the same as in the settings. To be called once in each window.
 * @param getLocale returns the language in the settings, or undefined until they have been loaded
 */
export function useLocaleSync(getLocale: () => string | undefined) {
  watch(
    getLocale,
    async (locale, previous) => {
      if (!locale) return
      console.log(`Locale changed ${previous ?? ''} -> ${locale}`)
      // If the texts cannot be loaded, the window keeps its language.
      await showLanguage(locale).catch((error) => console.error(`Cannot load the texts of "${locale}".`, error))
    },
    { immediate: true },
  )
  watch(
    pageMessages.global.locale,
    (language) => {
      const kitLanguage = KIT_LANGUAGES[language] ?? 'en'
      uiKit.locale.current.value = kitLanguage
      translateKit(kitLanguage)
      keepLanguage(language)
      document.documentElement.lang = language // Selects the glyphs, as Chinese and Japanese write some characters differently.
    },
    { immediate: true },
  )
}
