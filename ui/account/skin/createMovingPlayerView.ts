import { IdleAnimation, NameTagObject, RunningAnimation, SkinViewer, WalkingAnimation } from 'skinview3d'
import type { PlayerView } from './PlayerView.ts'

const animations = { idle: IdleAnimation, walking: WalkingAnimation, running: RunningAnimation }

/** Shows the player in three dimensions. Fails where the system cannot draw them. */
export function createMovingPlayerView(canvas: HTMLCanvasElement, width: number, height: number): PlayerView {
  const viewer = new SkinViewer({ canvas, width, height, fov: 45, zoom: 0.8 })
  return {
    async loadSkin(skin, model) {
      await viewer.loadSkin(skin, { model: model ?? 'auto-detect' })
      return viewer.playerObject.skin.modelType
    },
    async loadCape(cape) {
      if (cape) await viewer.loadCape(cape)
      else viewer.resetCape()
    },
    showName(name) {
      const { fontFamily } = getComputedStyle(canvas)
      viewer.nameTag = name ? new NameTagObject(name, { font: `48px ${fontFamily}` }) : null
    },
    move(animation) {
      viewer.animation = new animations[animation]()
    },
    dispose() {
      viewer.dispose()
      // Browsers allow only a few of these drawings at a time, and keep them until their memory is cleaned up.
      viewer.renderer.forceContextLoss()
    },
  }
}
