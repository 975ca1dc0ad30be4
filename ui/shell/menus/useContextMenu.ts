import { shallowReactive } from 'vue'

export interface ContextMenuItem {
  /** Text of the menu item. Unique in its menu. */
  text: string
  icon?: string
  color?: string
  onClick: () => void
  children?: Omit<ContextMenuItem, 'children'>[]
}

/** The only context menu of the window. `AppContextMenu` draws it. */
export const contextMenu = shallowReactive({ x: 0, y: 0, items: [] as ContextMenuItem[], shown: false })

export function useContextMenu() {
  return {
    /** Opens the context menu at a point of the window, in pixels. */
    open: (x: number, y: number, items: ContextMenuItem[]) => void Object.assign(contextMenu, { x, y, items, shown: true }),
  }
}
