import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { rememberFile } from './remember.js'

// Finds the imports of the project's files, for lint rules that look at more than one file.

export const root = resolve(import.meta.dirname, '../..')

/** Path of the imported file, or undefined if it is no script of this project. */
export function findSource(source, from) {
  const path = source.startsWith('#') ? join(root, `${source.slice(1)}.ts`) : source.startsWith('.') && join(dirname(from), source)
  return path && /\.(ts|vue|js|mjs)$/.test(path) ? path : undefined
}

/** Returns a script's text and its imports, each with the imported names ("{ name }") and the path of the other file. */
export const readImports = rememberFile((file) => {
  const text = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const found = text.matchAll(/^(?:import|export)\s(?:([^'"]*)\sfrom\s)?\s*['"]([^'"]+)['"]/gm)
  const imports = [...found].map(([, names = '', source]) => ({ names, source: findSource(source, file) })).filter(({ source }) => source)
  return { text, imports }
})
