import { shallowReactive } from 'vue'

export interface ContextMenuItem {
  /** Differs from the texts of the other items. */
  text: string
  icon?: string
  color?: string
  onClick: () => void
  /** A menu beside the item. */
  children?: Omit<ContextMenuItem, 'children'>[]
}

/** A window has one context menu, which `AppContextMenu` draws. */
export const contextMenu = shallowReactive({ x: 0, y: 0, items: [] as ContextMenuItem[], shown: false })

export function useContextMenu() {
  return {
    /** Opens the menu at a point of the window. */
    open: (x: number, y: number, items: ContextMenuItem[]) => void Object.assign(contextMenu, { x, y, items, shown: true }),
  }
}
