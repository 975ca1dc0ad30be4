/*
 * Gives lint rules the English texts, parsed again only after `rememberFile` notices a new
 * modification time.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { parse } from 'yaml'
import { root } from './imports.js'
import { rememberFile } from './remember.js'

const read = rememberFile((file) => {
  const texts = parse(readFileSync(file, 'utf8'))
  return { texts, keys: listKeys(texts) }
})

/** Returns the content of `locales/en.yaml`, and its keys ("home.title"). */
export const readTexts = () => read(join(root, 'locales/en.yaml'))

function listKeys(texts, prefix = '') {
  // `{ home: { title: 'Hi' } }` gives "home.title"; the group "home" itself is no key.
  return Object.entries(texts).flatMap(([name, entry]) => (typeof entry === 'object' ? listKeys(entry, `${prefix}${name}.`) : [prefix + name]))
}
