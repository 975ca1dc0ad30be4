import type { ObjectDirective } from 'vue'
import { useContextMenu, type ContextMenuItem } from './useContextMenu.ts'

/** A function is asked each time the menu opens. */
type Items = ContextMenuItem[] | (() => ContextMenuItem[])

const items = new WeakMap<Element, Items>()
const { open } = useContextMenu()

/** Gives an element a menu that a right click opens, or the menu key while it has the focus: `v-context-menu="items"`. */
export const vContextMenu: ObjectDirective<HTMLElement, Items> = {
  mounted(element, { value }) {
    items.set(element, value)
    element.addEventListener('contextmenu', (event) => {
      const value = items.get(element)!
      const list = typeof value === 'function' ? value() : value
      // Without a menu of its own, the element shows that of what it lies in.
      if (!list.length) return
      event.preventDefault()
      event.stopPropagation()
      open(event.clientX, event.clientY, list)
    })
  },
  updated: (element, { value }) => void items.set(element, value),
}
