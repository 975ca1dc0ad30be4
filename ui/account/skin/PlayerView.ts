import type { ModelType } from 'skinview-utils'

/** A player as others see them, drawn on a canvas. */
export interface PlayerView {
  /**
   * @param model the width of the arms; found out from the skin when left out
   * @returns the one that is shown
   */
  loadSkin(skin: string, model?: ModelType): Promise<ModelType>
  /** @param cape left out, the player wears none */
  loadCape(cape?: string): Promise<void>
  showName(name: string): void
  move(animation: 'idle' | 'walking' | 'running'): void
  dispose(): void
}
