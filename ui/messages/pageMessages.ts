import english from '../../locales/en.yaml'
import { type Catalogue, createMessages } from './createMessages.ts'

declare global {
  interface Window {
    /** Texts in the window's last language, which the page requests before its code has been loaded (`build/pageHead.ts`). */
    firstTexts?: { language: string; module: Promise<{ default: Catalogue }> }
  }
}

const files = import.meta.glob<Catalogue>(['../../locales/*.yaml', '!../../locales/en.yaml'], { import: 'default' })
const loaders = Object.fromEntries(
  Object.entries(files).map(([path, load]) => {
    const language = path.match(/([^/]+)\.yaml$/)![1]!
    return [language, () => takeFirstTexts(language) ?? load()]
  }),
)

/** Returns the texts that the page has requested at its start. Only once, so that a failed request is repeated. */
function takeFirstTexts(language: string): Promise<Catalogue> | undefined {
  const first = window.firstTexts
  if (first?.language !== language) return undefined
  window.firstTexts = undefined
  return first.module.then((module) => module.default)
}

/** Languages other than English are loaded when they are selected. */
export const { messages: pageMessages, languages, showLanguage } = createMessages(english, loaders)
