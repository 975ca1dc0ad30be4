import { hasSyntax } from '../messages/plainText.ts'
import { mustFind } from './mustFind.ts'

/**
 * Texts arrive prepared for being filled in, as half a dozen objects each. Most have nothing to fill in: as plain text they are
 * a third as long, and the first page is there sooner.
 */
export const plainTexts = mustFind('plain-texts', ['plain texts'], (found) => ({
  enforce: 'post',
  transform: {
    filter: { id: /locales\/[^/]+\.yaml$/ },
    async handler(code) {
      const { default: texts } = await import(`data:text/javascript,${encodeURIComponent(code)}`)
      const simple = JSON.stringify(simplify(texts))
      if (simple !== JSON.stringify(texts)) found('plain texts')
      return { code: `export default ${simple}`, map: null }
    },
  },
}))

/** A prepared text has its kind in `t` and its content in `b`, where `s` is the whole text if nothing is to be filled in. */
function simplify(entry: any): unknown {
  if (entry?.t !== 0 || !entry.b) return Object.fromEntries(Object.entries(entry).map(([name, value]) => [name, simplify(value)]))
  const text = entry.b.s
  return typeof text === 'string' && !hasSyntax(text) ? text : entry
}
