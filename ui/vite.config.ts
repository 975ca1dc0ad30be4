import { readdirSync } from 'node:fs'
import { join, resolve } from 'node:path'
import messages from '@intlify/unplugin-vue-i18n/vite'
import vue from '@vitejs/plugin-vue'
import { defineConfig } from 'vite'
import vuetify, { transformAssetUrls } from 'vite-plugin-vuetify'
import { idleLoaderRemover, otherScripts, quickSigns, unusedStyles } from './build/lighterKit.ts'
import { commonHead, firstFonts, firstTexts } from './build/pageHead.ts'
import { plainTexts } from './build/plainTexts.ts'

/** Every HTML file in this folder is the page of one window. */
const pages = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.html'))

export default defineConfig({
  // The address of the pages changes, so their files need relative URLs.
  base: './',
  plugins: [
    commonHead,
    firstTexts,
    firstFonts,
    // No component uses Vue's Options API. Without it, components are created faster.
    vue({ features: { optionsAPI: false }, template: { transformAssetUrls } }),
    // Imports only the Vuetify components that templates use.
    vuetify(),
    idleLoaderRemover,
    unusedStyles,
    otherScripts,
    quickSigns,
    // Some texts contain HTML. Their placeholders are escaped where they are shown as HTML.
    messages({ include: resolve(import.meta.dirname, '../locales/*.yaml'), strictMessage: false }),
    plainTexts,
  ],
  build: {
    target: 'chrome120',
    modulePreload: { polyfill: false },
    // Limit in kB. Vuetify alone exceeds the default, which is meant for the web. These pages are loaded from the disk.
    chunkSizeWarningLimit: 1000,
    rolldownOptions: { input: pages.map((name) => join(import.meta.dirname, name)) },
  },
})
