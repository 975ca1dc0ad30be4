import MarkdownIt from 'markdown-it'
import { isInternetAddress } from '#shared/util/isInternetAddress'

const markdown = new MarkdownIt({ html: true, linkify: true, typographer: true })

// A link to this machine, or to no address at all, is only a text.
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

/** A tag that opens an element, without any value in it. Its name counts as a whole: tried at every length, a long one takes seconds. */
const BARE_TAG = /<([a-z][a-z\d-]*)(?![a-z\d-])[^<>=]*>/gi
/** Elements that are nothing without attributes. */
const EMPTY_ELEMENTS = ['area', 'data', 'input', 'link', 'map', 'object', 'option', 'output', 'param', 'slot', 'source', 'time', 'title', 'track']
const isElement = (name: string) => !name.includes('-') && !EMPTY_ELEMENTS.includes(name) && !(document.createElement(name) instanceof HTMLUnknownElement)

// Who explains a command writes "/home <name>". Taken for markup, the word would be lost, and after "<title>" all that follows.
markdown.renderer.rules.html_inline = markdown.renderer.rules.html_block = (tokens, index) =>
  tokens[index]!.content.replaceAll(BARE_TAG, (tag, name: string) => (isElement(name.toLowerCase()) ? tag : markdown.utils.escapeHtml(tag)))

/** Makes markup of markdown. It may hold any markup that its author wrote, so only `ForeignText` may show it. */
export const useMarkdown = () => ({ render: (text: string) => markdown.render(text) })
