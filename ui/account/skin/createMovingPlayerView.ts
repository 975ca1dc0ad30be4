import { IdleAnimation, NameTagObject, RunningAnimation, SkinViewer, WalkingAnimation } from 'skinview3d'
import type { PlayerView } from './PlayerView.ts'

const animations = { idle: IdleAnimation, walking: WalkingAnimation, running: RunningAnimation }

/** Shows a player in 3D. Throws when the system does not support it. */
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
      // Browsers limit the number of WebGL contexts, and only free them with the garbage collection.
      viewer.renderer.forceContextLoss()
    },
  }
}
