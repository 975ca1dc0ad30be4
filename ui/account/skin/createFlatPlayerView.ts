import { inferModelType, loadImage, loadSkinToCanvas } from 'skinview-utils'
import type { PlayerView } from './PlayerView.ts'

/** `from` is a body part's position on a skin, `cover` that of the layer above it, and `to` its position in the picture. */
function listParts(armWidth: number): { from: [number, number]; cover: [number, number]; size: [number, number]; to: [number, number] }[] {
  return [
    { from: [8, 8], cover: [40, 8], size: [8, 8], to: [4, 0] },
    { from: [20, 20], cover: [20, 36], size: [8, 12], to: [4, 8] },
    { from: [44, 20], cover: [44, 36], size: [armWidth, 12], to: [4 - armWidth, 8] },
    { from: [36, 52], cover: [52, 52], size: [armWidth, 12], to: [12, 8] },
    { from: [4, 20], cover: [4, 36], size: [4, 12], to: [4, 20] },
    { from: [20, 52], cover: [4, 52], size: [4, 12], to: [8, 20] },
  ]
}

/** Size of a player in pixels of the skin. */
const PLAYER = { width: 16, height: 32 }

/** Shows the front of a player, for systems without 3D. Capes are invisible from there. */
export function createFlatPlayerView(canvas: HTMLCanvasElement, width: number, height: number): PlayerView {
  Object.assign(canvas, { width, height })
  const context = canvas.getContext('2d')!
  const dot = Math.floor(Math.min(width / PLAYER.width, height / PLAYER.height) * 0.8)
  const [left, top] = [(width - PLAYER.width * dot) / 2, (height - PLAYER.height * dot) / 2]
  return {
    async loadSkin(address, model) {
      const skin = document.createElement('canvas')
      loadSkinToCanvas(skin, await loadImage(address))
      const shown = model ?? inferModelType(skin)
      // Some skins have a higher resolution.
      const scale = skin.width / 64
      context.clearRect(0, 0, width, height)
      context.imageSmoothingEnabled = false
      for (const {
        from,
        cover,
        size: [partWidth, partHeight],
        to,
      } of listParts(shown === 'slim' ? 3 : 4)) {
        for (const [x, y] of [from, cover]) {
          const source = [x, y, partWidth, partHeight].map((value) => value * scale) as [number, number, number, number]
          context.drawImage(skin, ...source, left + to[0] * dot, top + to[1] * dot, partWidth * dot, partHeight * dot)
        }
      }
      return shown
    },
    async loadCape() {},
    showName() {},
    move() {},
    dispose() {},
  }
}
