import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import messages from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { type CSSOptions, defineConfig, type Plugin } from 'vite'
import vuetify, { transformAssetUrls } from 'vite-plugin-vuetify'

/** One entry for each window: every HTML file of this folder. */
const pages = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.html'))

/** Begins the head of every window with what all of them have in it. */
const commonHead: Plugin = {
  name: 'common-head',
  transformIndexHtml: {
    order: 'pre',
    handler: (html) => html.replace('<head>\n', (head) => head + readFileSync(join(import.meta.dirname, 'kit/head.html'), 'utf8')),
  },
}

/**
 * Asks for the texts of the player's language at the very beginning. The window waits for them, and the page's own code would
 * ask only when all of it is there.
 */
const firstTexts: Plugin = {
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
const firstFonts: Plugin = {
  name: 'first-fonts',
  transformIndexHtml: {
    order: 'post',
    handler: (_html, { bundle = {} }) =>
      Object.keys(bundle)
        .filter((file) => /(-latin-wght-normal|material-icons)-[^/]+\.woff2$/.test(file))
        .map((file) => ({ tag: 'link', attrs: { rel: 'preload', as: 'font', href: `./${file}`, crossorigin: true }, injectTo: 'head' })),
  },
}

/**
 * The kit has its small classes once more for each width of a window, which is most of all styles. Pages have their own rules for
 * that, and the first one would wait until these are read.
 */
const widthRemover: Extract<CSSOptions['postcss'], object>['plugins'] = [
  {
    postcssPlugin: 'remove-widths',
    AtRule: {
      media(rule) {
        if (rule.source?.input.file?.endsWith('vuetify/lib/styles/utilities.css') && rule.params.includes('width')) rule.remove()
      },
    },
  },
]

/**
 * The kit puts a progress bar into every field and card, which is a good part of their work. Here it is only in those that
 * load something.
 */
const idleLoaderRemover: Plugin = {
  name: 'remove-idle-loaders',
  transform: {
    filter: { id: /vuetify\/lib\/composables\/loader\.js$/ },
    handler(code) {
      const changed = code.replace('_createVNode(VProgressLinear,', 'props.active && $&')
      if (changed === code) this.error('The kit builds its progress bars in another way.')
      return { code: changed, map: null }
    },
  },
}

export default defineConfig({
  // Pages are answered below changing addresses, so they find their parts relative to themselves.
  base: './',
  plugins: [
    commonHead,
    firstTexts,
    firstFonts,
    vue({ template: { transformAssetUrls } }),
    // Takes only those parts of the kit that templates name.
    vuetify(),
    idleLoaderRemover,
    // Some texts hold markup; where they are shown as markup, their arguments are escaped.
    messages({ include: resolve(import.meta.dirname, '../locales/*.yaml'), strictMessage: false }),
  ],
  css: { postcss: { plugins: widthRemover } },
  build: {
    target: 'chrome120',
    modulePreload: { polyfill: false },
    // The kit alone is larger than what is usual on the web. These pages come from the disk.
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { input: pages.map((name) => join(import.meta.dirname, name)) },
  },
})
