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

/** Makes markup of markdown. It may hold any markup that its author wrote, so only `ForeignText` may show it. */
export const useMarkdown = () => ({ render: (text: string) => markdown.render(text) })
