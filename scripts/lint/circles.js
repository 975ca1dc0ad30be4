import { findSource, readImports, root } from './imports.js'

// ESLint rule against circular imports, also of types: files that import each other can only be understood together.

/**
 * Returns the chain of imports from one file to another, including both, or undefined.
 * @param seen files that were already searched without success
 */
function findWay(from, to, seen) {
  if (from === to) return [to]
  seen.add(from)
  for (const { source } of readImports(from).imports) {
    const way = !seen.has(source) && findWay(source, to, seen)
    if (way) return [from, ...way]
  }
  return undefined
}

export default {
  meta: { type: 'problem', schema: [], messages: { circle: 'This leads back here, by {{way}}. What both need belongs into a file of its own.' } },
  create(context) {
    const seen = new Set()
    const check = ({ source }) => {
      const file = source && findSource(source.value, context.filename)
      const way = file && !seen.has(file) && findWay(file, context.filename, seen)
      if (way) context.report({ node: source, messageId: 'circle', data: { way: way.map((path) => path.slice(root.length + 1)).join(', ') } })
    }
    return { ImportDeclaration: check, ExportNamedDeclaration: check, ExportAllDeclaration: check }
  },
}
