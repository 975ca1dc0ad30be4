import MarkdownIt from 'markdown-it'
import { isInternetAddress } from '#shared/util/isInternetAddress'

const markdown = new MarkdownIt({ html: true, linkify: true, typographer: true })

// Links to this machine, and those without a valid URL, become plain text.
markdown.core.ruler.push('foreign_links', ({ tokens }) => {
  for (const { children } of tokens) {
    let isLink = true
    for (const token of children ?? []) {
      if (token.type === 'link_open') {
        isLink = isInternetAddress(String(token.attrGet('href')))
        token.attrs = isLink ? [...token.attrs!, ['target', 'browser'], ['rel', 'noopener noreferrer']] : null
      }
      if (!isLink && /^link_(open|close)$/.test(token.type)) token.tag = 'span'
    }
  }
})

/**
 * An opening tag without attribute values, which may be plain text such as "<name>". The lookahead prevents backtracking, which
 * takes seconds for long names.
 */
const BARE_TAG = /<([a-z][a-z\d-]*)(?![a-z\d-])[^<>=]*>/gi
/** HTML elements that are of no use without attributes. A tag with only such a name counts as text. */
const EMPTY_ELEMENTS = ['area', 'data', 'input', 'link', 'map', 'object', 'option', 'output', 'param', 'slot', 'source', 'time', 'title', 'track']
const isElement = (name: string) => !name.includes('-') && !EMPTY_ELEMENTS.includes(name) && !(document.createElement(name) instanceof HTMLUnknownElement)

// Texts such as "/home <name>" are no HTML, so escape them. Otherwise the word would be lost, and after "<title>" the rest of the text.
markdown.renderer.rules.html_inline = markdown.renderer.rules.html_block = (tokens, index) =>
  tokens[index]!.content.replaceAll(BARE_TAG, (tag, name: string) => (isElement(name.toLowerCase()) ? tag : markdown.utils.escapeHtml(tag)))

/** Renders Markdown as HTML. The result may contain any HTML of the author, so only `ForeignText` may show it. */
export const useMarkdown = () => ({ render: (text: string) => markdown.render(text) })
