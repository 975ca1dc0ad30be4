import english from '../../locales/en.yaml'
import { type Catalogue, createMessages } from './createMessages.ts'

declare global {
  interface Window {
    /** The texts of the language that the window had the last time, which its page asks for (`build/pageHead.ts`). */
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

/** Only once, so that texts that could not be loaded are asked for again. */
function takeFirstTexts(language: string): Promise<Catalogue> | undefined {
  const first = window.firstTexts
  if (first?.language !== language) return undefined
  window.firstTexts = undefined
  return first.module.then((module) => module.default)
}

/** The texts of all windows: English from the start, every other language once somebody reads it. */
export const { messages: pageMessages, languages, showLanguage } = createMessages(english, loaders)
