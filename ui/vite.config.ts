import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { defineConfig } from 'vite'

/** One entry for each window: every HTML file of this folder. */
const pages = readdirSync(import.meta.dirname).filter((name) => name.endsWith('.html'))

export default defineConfig({
  // Pages are answered below changing addresses, so they find their parts relative to themselves.
  base: './',
  build: {
    target: 'chrome120',
    rolldownOptions: { input: pages.map((name) => join(import.meta.dirname, name)) },
  },
})
