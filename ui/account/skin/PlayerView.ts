import type { ModelType } from 'skinview-utils'

/** A player with skin and cape, drawn on a canvas. */
export interface PlayerView {
  /**
   * @param model width of the player's arms; by default, the skin decides
   * @returns the width that is shown
   */
  loadSkin(skin: string, model?: ModelType): Promise<ModelType>
  /** @param cape URL of the cape's picture; without it, the player wears none */
  loadCape(cape?: string): Promise<void>
  showName(name: string): void
  move(animation: 'idle' | 'walking' | 'running'): void
  dispose(): void
}
