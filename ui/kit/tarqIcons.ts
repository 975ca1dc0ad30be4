import { siDiscord, siModrinth, siReddit, siTelegram } from 'simple-icons'
import { h } from 'vue'
import type { IconProps, IconSet } from 'vuetify'
import { BuiltinImages, SIGNS } from './BuiltinImages.ts'

interface Drawing {
  path: string
  color?: string
  class?: string
}

/** SVG icons. Without a `color` they take that of the surrounding text. */
const DRAWINGS: Record<string, Drawing> = {
  modrinth: { path: siModrinth.path, class: 'icon-modrinth' },
  discord: { path: siDiscord.path, color: `#${siDiscord.hex}` },
  reddit: { path: siReddit.path, color: `#${siReddit.hex}` },
  telegram: { path: siTelegram.path, color: `#${siTelegram.hex}` },
  ftb: {
    path: 'M1 7h6v3H4v2h2.5v3H4v4H1zm7-3h8v3h-2.5v9h-3V7H8zm9 3h3.5a2.8 2.8 0 0 1 1.7 5 3.3 3.3 0 0 1-1.7 7H17zm3 2.5v2h.5a1 1 0 0 0 0-2zm0 4.5v2.5h.7a1.25 1.25 0 0 0 0-2.5z',
  },
  checkbox: {
    path: 'M7 3h10a4 4 0 0 1 4 4v10a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4V7a4 4 0 0 1 4-4zm0 2a2 2 0 0 0-2 2v10a2 2 0 0 0 2 2h10a2 2 0 0 0 2-2V7a2 2 0 0 0-2-2z',
  },
  checkboxTrue: {
    path: 'M7 3h10a4 4 0 0 1 4 4v10a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4V7a4 4 0 0 1 4-4zm3.7 13.6 7.2-7.2-1.5-1.5-5.7 5.7-2.6-2.6-1.5 1.5z',
    class: 'icon-checked',
  },
  checkboxPartly: { path: 'M7 3h10a4 4 0 0 1 4 4v10a4 4 0 0 1-4 4H7a4 4 0 0 1-4-4V7a4 4 0 0 1 4-4zm0 8v2h10v-2z', class: 'icon-checked' },
}

/** Makes the launcher's own icons available to Vuetify. Their names are `tarq:` and a key of `DRAWINGS` or `BuiltinImages`. */
export const tarqIcons: IconSet = {
  component: ({ icon: name }: IconProps) => {
    const drawing = DRAWINGS[name as string]
    if (drawing) {
      const { path, color = 'currentColor' } = drawing
      return h('svg', { viewBox: '0 0 24 24', fill: color, class: drawing.class }, h('path', { d: path, 'fill-rule': 'evenodd' }))
    }
    // CurseForge has no picture of its own here, and shows Forge's anvil.
    const picture = BuiltinImages[(name === 'curseforge' ? 'forge' : name) as keyof typeof BuiltinImages]
    if (SIGNS.some((sign) => sign === name)) return h('span', { class: 'icon-sign', style: { maskImage: `url("${picture}")` } })
    return picture && h('img', { src: picture, alt: '' })
  },
}
