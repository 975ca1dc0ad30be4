/** Languages of the pages, in the order of the settings page. */
export const interfaceLanguages = [
  { locale: 'zh-CN', name: '简体中文' },
  { locale: 'zh-TW', name: '繁體中文' },
  { locale: 'en', name: 'English' },
  { locale: 'ru', name: 'Русский язык' },
  { locale: 'es-ES', name: 'Español' },
  { locale: 'fr', name: 'Français' },
  { locale: 'it-IT', name: 'italiano' },
  { locale: 'uk', name: 'Українська мова' },
  { locale: 'pl', name: 'Język polski' },
  { locale: 'nl', name: 'Nederlands' },
  { locale: 'gl', name: 'Galego' },
  { locale: 'de', name: 'Deutsch' },
  { locale: 'hu', name: 'Magyar' },
  { locale: 'ja-JP', name: '日本語' },
  { locale: 'lolcat', name: 'LOLCAT' },
  { locale: 'pt-BR', name: 'Português-BR' },
]
