import { createI18n } from 'vue-i18n'

const catalogues = import.meta.glob<Record<string, any>>('../../locales/en.yaml', { eager: true, import: 'default' })

/** The texts of the pages. */
export const pageMessages = createI18n({
  legacy: false,
  locale: 'en',
  fallbackLocale: 'en',
  missingWarn: false,
  fallbackWarn: false,
  messages: { en: Object.values(catalogues)[0] ?? {} },
})
