import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { rememberFile } from './remember.js'

// How the files of this project depend on each other, for the rules that look at more than one file.

export const root = resolve(import.meta.dirname, '../..')

/** The file that an import leads to; nothing when it is no script of this project. */
export function findSource(source, from) {
  const path = source.startsWith('#') ? join(root, `${source.slice(1)}.ts`) : source.startsWith('.') && join(dirname(from), source)
  return path && /\.(ts|vue|js|mjs)$/.test(path) ? path : undefined
}

/** What a script imports: for each import what it takes ("{ name }") and the file that this comes from. With the script's text. */
export const readImports = rememberFile((file) => {
  const text = existsSync(file) ? readFileSync(file, 'utf8') : ''
  const found = text.matchAll(/^(?:import|export)\s(?:([^'"]*)\sfrom\s)?\s*['"]([^'"]+)['"]/gm)
  const imports = [...found].map(([, names = '', source]) => ({ names, source: findSource(source, file) })).filter(({ source }) => source)
  return { text, imports }
})
