import { showLanguage } from './pageMessages.ts'

const KEY = 'language'

/**
 * Shows the language of the last time, or on a first start that of the system, which the host says in the page's address.
 * The settings come later: until then, everybody would see English.
 */
export async function showFirstLanguage() {
  const language = new URLSearchParams(location.search).get('locale') ?? localStorage.getItem(KEY)
  // A window without its language is still a window.
  if (language) await showLanguage(language).catch(console.error)
}

export const keepLanguage = (language: string) => localStorage.setItem(KEY, language)
