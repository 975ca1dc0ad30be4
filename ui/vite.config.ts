import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import messages from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import vuetify, { transformAssetUrls } from 'vite-plugin-vuetify'
import { idleLoaderRemover, otherScripts, quickSigns, unusedStyles } from './build/lighterKit.ts'
import { commonHead, firstFonts, firstTexts } from './build/pageHead.ts'
import { plainTexts } from './build/plainTexts.ts'

/** One entry for each window: every HTML file of this folder. */
const pages = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.html'))

export default defineConfig({
  // Pages are answered below changing addresses, so they find their parts relative to themselves.
  base: './',
  plugins: [
    commonHead,
    firstTexts,
    firstFonts,
    // Nothing here is written in the older way, for which each part of a page would have to be prepared.
    vue({ features: { optionsAPI: false }, template: { transformAssetUrls } }),
    // Takes only those parts of the kit that templates name.
    vuetify(),
    idleLoaderRemover,
    unusedStyles,
    otherScripts,
    quickSigns,
    // Some texts hold markup; where they are shown as markup, their arguments are escaped.
    messages({ include: resolve(import.meta.dirname, '../locales/*.yaml'), strictMessage: false }),
    plainTexts,
  ],
  build: {
    target: 'chrome120',
    modulePreload: { polyfill: false },
    // The kit alone is larger than what is usual on the web. These pages come from the disk.
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { input: pages.map((name) => join(import.meta.dirname, name)) },
  },
})
