import type { Plugin } from 'vite'
import { hasSyntax } from '../messages/plainText.ts'

/**
 * Texts arrive prepared for being filled in, as half a dozen objects each. Most have nothing to fill in: as plain text they are
 * a third as long, and the first page is there sooner.
 */
export const plainTexts: Plugin = {
  name: 'plain-texts',
  enforce: 'post',
  transform: {
    filter: { id: /locales\/[^/]+\.yaml$/ },
    async handler(code) {
      const { default: texts } = await import(`data:text/javascript,${encodeURIComponent(code)}`)
      return { code: `export default ${JSON.stringify(simplify(texts))}`, map: null }
    },
  },
}

/** A prepared text has its kind in `t` and its content in `b`, where `s` is the whole text if nothing is to be filled in. */
function simplify(entry: any): unknown {
  if (entry?.t !== 0 || !entry.b) return Object.fromEntries(Object.entries(entry).map(([name, value]) => [name, simplify(value)]))
  const text = entry.b.s
  return typeof text === 'string' && !hasSyntax(text) ? text : entry
}
