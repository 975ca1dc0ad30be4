import { existsSync, readFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'

// Of two files that import each other, neither can be understood without the other. Types count too.

const root = resolve(import.meta.dirname, '../..')

/** What each file imports of this project, by its path. */
const imports = new Map()

/** The file that an import leads to; nothing when it is no script of this project. */
function find(source, from) {
  const path = source.startsWith('#') ? join(root, `${source.slice(1)}.ts`) : source.startsWith('.') && join(dirname(from), source)
  return path && /\.(ts|vue|js|mjs)$/.test(path) ? path : undefined
}

function listImports(file) {
  if (!imports.has(file)) {
    const text = existsSync(file) ? readFileSync(file, 'utf8') : ''
    const sources = text.matchAll(/^(?:import|export)\s(?:[^'"]*\sfrom\s)?\s*['"]([^'"]+)['"]/gm)
    imports.set(file, [...sources].map(([, source]) => find(source, file)).filter(Boolean))
  }
  return imports.get(file)
}

/**
 * The files on the way from one to another, both included; nothing when there is none.
 * @param seen those from which no way leads there
 */
function findWay(from, to, seen) {
  if (from === to) return [to]
  seen.add(from)
  for (const next of listImports(from)) {
    const way = !seen.has(next) && findWay(next, to, seen)
    if (way) return [from, ...way]
  }
  return undefined
}

export default {
  meta: { type: 'problem', schema: [], messages: { circle: 'This leads back here, by {{way}}. What both need belongs into a file of its own.' } },
  create(context) {
    const seen = new Set()
    const check = ({ source }) => {
      const file = source && find(source.value, context.filename)
      const way = file && !seen.has(file) && findWay(file, context.filename, seen)
      if (way) context.report({ node: source, messageId: 'circle', data: { way: way.map((path) => path.slice(root.length + 1)).join(', ') } })
    }
    return { ImportDeclaration: check, ExportNamedDeclaration: check, ExportAllDeclaration: check }
  },
}
