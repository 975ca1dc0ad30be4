// Renders the launcher's icons into `runtime/windows/icons`. Run this after changing the drawing. Needs rsvg-convert.
import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join, resolve } from 'node:path'
import pngToIco from 'png-to-ico'

const folder = resolve(import.meta.dirname, '../runtime/windows/icons')

/** Colours for light and dark systems: the background from top to bottom, and the three visible sides of the block. */
const colours = {
  light: { tile: ['#ffffff', '#dfe7ee'], lid: '#f5a524', left: '#1fae92', right: '#0f7466' },
  dark: { tile: ['#2b3442', '#171c25'], lid: '#ffd166', left: '#26c6a6', right: '#14907c' },
}

/** Draws a block with a lid that floats above it. */
const drawBlock = ({ lid, left, right }) => `
  <g stroke-width="8" stroke-linejoin="round">
    <path d="M67 103v70l61 35v-70z" fill="${left}" stroke="${left}"/>
    <path d="M189 103v70l-61 35v-70z" fill="${right}" stroke="${right}"/>
    <path d="M128 46l61 35-61 35-61-35z" fill="${lid}" stroke="${lid}"/>
  </g>`

const drawTile = ([top, bottom]) => `
  <linearGradient id="tile" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>
  <rect x="8" y="8" width="240" height="240" rx="56" fill="url(#tile)"/>`

const render = (content, size, viewBox = '0 0 256 256') =>
  execFileSync('rsvg-convert', ['-w', size], {
    input: `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${viewBox}">${content}</svg>`,
  })

for (const [name, palette] of Object.entries(colours)) {
  const icon = drawTile(palette.tile) + drawBlock(palette)
  writeFileSync(join(folder, `${name}@256x256.png`), render(icon, 256))
  writeFileSync(join(folder, `${name}.ico`), await pngToIco([16, 32, 48, 64].map((size) => render(icon, size))))
  // Without the background, the block is larger in the small tray icon.
  writeFileSync(join(folder, `${name}@tray.png`), render(drawBlock(palette), 64, '40 40 176 176'))
}
