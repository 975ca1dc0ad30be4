import { hasSyntax } from '../messages/plainText.ts'
import { mustFind } from './mustFind.ts'

/**
 * The i18n plugin compiles each text to several objects. This turns those without placeholders, which are most, into plain
 * strings. These are a third as long, so the first page appears sooner.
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

/** In a compiled text, `t` is its type and `b` its content. `b.s` is the whole text if there are no placeholders. */
function simplify(entry: any): unknown {
  if (entry?.t !== 0 || !entry.b) return Object.fromEntries(Object.entries(entry).map(([name, value]) => [name, simplify(value)]))
  const text = entry.b.s
  return typeof text === 'string' && !hasSyntax(text) ? text : entry
}
