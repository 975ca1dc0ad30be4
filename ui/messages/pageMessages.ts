import english from '../../locales/en.yaml'
import { type Catalogue, createMessages } from './createMessages.ts'

const files = import.meta.glob<Catalogue>(['../../locales/*.yaml', '!../../locales/en.yaml'], { import: 'default' })
const loaders = Object.fromEntries(Object.entries(files).map(([path, load]) => [path.match(/([^/]+)\.yaml$/)![1]!, load]))

/** The texts of all windows: English from the start, every other language once somebody reads it. */
export const { messages: pageMessages, languages, showLanguage } = createMessages(english, loaders)
