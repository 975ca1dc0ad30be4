import { showLanguage } from './pageMessages.ts'

const KEY = 'language'

/**
 * Shows the language of the last start. At the first start, it is that of the system, which the host passes in the page's
 * address. Until the settings have been loaded, the window would otherwise be in English.
 */
export async function showFirstLanguage() {
  const language = new URLSearchParams(location.search).get('locale') ?? localStorage.getItem(KEY)
  // If the texts cannot be loaded, the window is in English.
  if (language) await showLanguage(language).catch(console.error)
}

export const keepLanguage = (language: string) => localStorage.setItem(KEY, language)
