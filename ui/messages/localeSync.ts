import { watch } from 'vue'
import { uiKit } from '../kit/uiKit.ts'
import { keepLanguage } from './firstLanguage.ts'
import { translateKit } from './translateKit.ts'
import { pageMessages, showLanguage } from './pageMessages.ts'

/** The component kit has texts of its own in a few languages. */
const KIT_LANGUAGES: Record<string, string> = { 'zh-CN': 'zhHans', ru: 'ru' }

/**
 * Keeps a window in the language of the settings. Call it once in each window.
 *
 * @param getLocale reads the language from the settings, or nothing while they load
 */
export function useLocaleSync(getLocale: () => string | undefined) {
  watch(
    getLocale,
    async (locale, previous) => {
      if (!locale) return
      console.log(`Locale changed ${previous ?? ''} -> ${locale}`)
      // The window stays in its language if the other one cannot be loaded.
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
      document.documentElement.lang = language // Chinese and Japanese write the same character differently.
    },
    { immediate: true },
  )
}
