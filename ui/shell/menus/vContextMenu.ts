import type { ObjectDirective } from 'vue'
import { useContextMenu, type ContextMenuItem } from './useContextMenu.ts'

/** Items of the context menu, or a function that returns them each time the menu opens. */
type Items = ContextMenuItem[] | (() => ContextMenuItem[])

const items = new WeakMap<Element, Items>()
const { open } = useContextMenu()

/** `v-context-menu="items"` opens a menu by a right click, or by the menu key while the element has the focus. */
export const vContextMenu: ObjectDirective<HTMLElement, Items> = {
  mounted(element, { value }) {
    items.set(element, value)
    element.addEventListener('contextmenu', (event) => {
      const value = items.get(element)!
      const list = typeof value === 'function' ? value() : value
      // Without items, let the event go on to the surrounding elements, which may have a menu.
      if (!list.length) return
      event.preventDefault()
      event.stopPropagation()
      open(event.clientX, event.clientY, list)
    })
  },
  updated: (element, { value }) => void items.set(element, value),
}
