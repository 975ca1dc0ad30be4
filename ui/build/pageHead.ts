import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Plugin } from 'vite'

/** Begins the head of every window with what all of them have in it. */
export const commonHead: Plugin = {
  name: 'common-head',
  transformIndexHtml: {
    order: 'pre',
    handler: (html) => html.replace('<head>\n', (head) => head + readFileSync(join(import.meta.dirname, '../kit/head.html'), 'utf8')),
  },
}

/**
 * Asks for the texts of the player's language at the very beginning. The window waits for them, and the page's own code would
 * ask only when all of it is there.
 */
export const firstTexts: Plugin = {
  name: 'first-texts',
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const files = Object.values(bundle).flatMap((file) => {
        const [, language] = /locales\/([^/]+)\.yaml$/.exec((file.type === 'chunk' && file.facadeModuleId) || '') ?? []
        return language ? [[language, `./${file.fileName}`]] : []
      })
      const script = `{
        const language = localStorage.getItem('language')
        const file = ${JSON.stringify(Object.fromEntries(files))}[language]
        if (file) window.firstTexts = { language, module: import(file) }
      }`
      return [{ tag: 'script', children: script, injectTo: 'head-prepend' }]
    },
  },
}

/**
 * The letters and signs that every page shows at once. A page would ask for them only when it is laid out, with others in
 * their place, and then be laid out anew. They come after the code, for which the page has to wait.
 */
export const firstFonts: Plugin = {
  name: 'first-fonts',
  transformIndexHtml: {
    order: 'post',
    handler: (_html, { bundle = {} }) =>
      Object.keys(bundle)
        .filter((file) => /(-latin-wght-normal-[^/]+\.woff2|material-icons-[^/]+\.woff)$/.test(file))
        .map((file) => ({ tag: 'link', attrs: { rel: 'preload', as: 'font', href: `./${file}`, crossorigin: true }, injectTo: 'head' })),
  },
}
