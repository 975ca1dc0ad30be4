import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { normalizePath, type Plugin } from 'vite'
import { mustFind } from './mustFind.ts'

/** Build plugin that inserts the common elements of `kit/head.html` at the beginning of every window's head. */
export const commonHead: Plugin = {
  name: 'common-head',
  transformIndexHtml: {
    order: 'pre',
    handler(html, { filename }) {
      const changed = html.replace(/<head>(\r?\n)?/, (head) => head + readFileSync(join(import.meta.dirname, '../kit/head.html'), 'utf8'))
      if (changed === html) throw new Error(`${filename} needs a plain <head>, into which what all windows have is put.`)
      return changed
    },
  },
}

/** Build plugin: the page requests the texts in the user's language at once. Its own code could do so only after it has loaded. */
export const firstTexts = mustFind('first-texts', ['languages'], (found) => ({
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const files = Object.values(bundle).flatMap((file) => {
        const [, language] = /locales\/([^/]+)\.yaml$/.exec(normalizePath((file.type === 'chunk' && file.facadeModuleId) || '')) ?? []
        return language ? [[language, `./${file.fileName}`]] : []
      })
      if (files.length) found('languages')
      const script = `{
        const language = localStorage.getItem('language')
        const file = ${JSON.stringify(Object.fromEntries(files))}[language]
        if (file) window.firstTexts = { language, module: import(file) }
      }`
      return [{ tag: 'script', children: script, injectTo: 'head-prepend' }]
    },
  },
}))

/**
 * Build plugin: preloads the fonts for text and icons. The browser would request them only during the first layout, and then repeat that.
 * The page's code comes first, as the page waits for it.
 */
export const firstFonts = mustFind('first-fonts', ['letters', 'signs'], (found) => ({
  transformIndexHtml: {
    order: 'post',
    handler(_html, { bundle = {} }) {
      const letters = Object.keys(bundle).filter((file) => /-latin-wght-normal-[^/]+\.woff2$/.test(file))
      const signs = Object.keys(bundle).filter((file) => /material-icons-[^/]+\.woff$/.test(file))
      if (letters.length) found('letters')
      if (signs.length) found('signs')
      return [...letters, ...signs].map((file) => ({
        tag: 'link',
        attrs: { rel: 'preload', as: 'font', href: `./${file}`, crossorigin: true },
        injectTo: 'head',
      }))
    },
  },
}))
