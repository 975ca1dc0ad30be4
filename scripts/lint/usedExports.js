import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { walkFolderSync } from '../../runtime/files/walkFolder.js'
import { findSource, readImports, root } from './imports.js'
import { remember } from './remember.js'

// ESLint rule against exports and components that are never used.

function listScripts() {
  const folders = ['bridge', 'classfile', 'host', 'runtime', 'scripts', 'shared', 'tests', 'ui', 'workers']
  const files = folders.flatMap((folder) => [...walkFolderSync(join(root, folder))].map(({ parentPath, name }) => join(parentPath, name)))
  return [join(root, 'vitest.config.ts'), ...files.filter((file) => /\.(ts|vue|js|mjs)$/.test(file))]
}

const isTest = (file) => file.endsWith('.test.ts') || file.startsWith(join(root, 'tests'))

/** Whether a test may import this name. Tests can check a part of a file, but must not keep code alive that nothing else uses. */
const isTestable = (name, source) => isTest(source) || readImports(source).text.split(new RegExp(`\\b${name}\\b`)).length > 2

/** For each file, the names that others import from it, and the texts of files that import it as a whole. */
const findUses = remember(() => {
  /** Names that are imported from each file. */
  const taken = new Map()
  /** Texts of the scripts that import a file as a whole. An export counts as used if its name occurs in one of them. */
  const readers = new Map()
  const add = (map, file, value) => map.set(file, [...(map.get(file) ?? []), value])

  for (const file of listScripts()) {
    const { text, imports } = readImports(file)
    for (const { names, source } of imports) {
      for (const [, name] of names.matchAll(/(?:^|[{,])\s*(?:type\s+)?([\w$]+)/g)) {
        if (!isTest(file) || isTestable(name, source)) add(taken, source, name)
      }
      if (names.includes('*')) add(readers, source, text)
    }
    for (const [, source] of text.matchAll(/\bimport\(\s*'([^']+)'/g)) add(readers, findSource(source, file), text)
  }
  return { taken, readers }
})

/** The section of the documentation that lists the exceptions. */
const readExceptions = remember(() => /\n## Ready, but not used.*?\n## /s.exec(readFileSync(join(root, 'docs/architecture.md'), 'utf8'))?.[0] ?? '')

function isUsed(file, name) {
  const { taken, readers } = findUses()
  if (readExceptions().includes(`\`${name}\``)) return true
  return taken.get(file)?.includes(name) || readers.get(file)?.some((text) => new RegExp(`\\b${name}\\b`).test(text))
}

/** Returns the names that an exported declaration defines. */
function listNames({ id, declarations = [] }) {
  return id ? [id] : declarations.flatMap(({ id }) => (id.type === 'ObjectPattern' ? id.properties.map(({ value }) => value) : [id]))
}

export default {
  meta: {
    type: 'problem',
    schema: [],
    messages: {
      name: 'Nobody imports {{name}}. Join it where it belongs, delete it, or leave out "export".',
      component: 'Nobody shows this component. Join it where it belongs, or delete it.',
    },
  },
  create(context) {
    const file = context.filename
    // Declaration files describe other packages, so their exports need no use.
    if (file.endsWith('.d.ts')) return {}
    return {
      Program(node) {
        const { taken, readers } = findUses()
        if (file.endsWith('.vue') && !taken.has(file) && !readers.has(file)) context.report({ node, messageId: 'component' })
      },
      ExportNamedDeclaration({ declaration }) {
        for (const node of declaration ? listNames(declaration) : []) {
          if (!isUsed(file, node.name)) context.report({ node, messageId: 'name', data: { name: node.name } })
        }
      },
    }
  },
}
