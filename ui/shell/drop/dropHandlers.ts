import { useEventListener } from '@vueuse/core'
import { onMounted, onUnmounted, readonly, ref, type InjectionKey } from 'vue'
import { injection } from '../injection.ts'

/** What a page does with files, links and texts that are dragged into the window. */
export interface DropHandler {
  onEnter?(): void
  onLeave?(): void
  onDrop?(data: DataTransfer): void
}

export type DropHandlerRegistry = ReturnType<typeof useDropHandlerRegistry>
export const kDropHandle: InjectionKey<DropHandlerRegistry> = Symbol('DropHandle')

/** Takes whatever is dropped on the window to the page that was opened last. */
export function useDropHandlerRegistry() {
  const dragover = ref(false)
  /** The newest first. */
  const handlers: DropHandler[] = []

  /** What begins on the page itself belongs to those who made it draggable. */
  let isFromPage = false
  useEventListener(document, 'dragstart', () => void (isFromPage = true))
  useEventListener(document, 'dragend', () => void (isFromPage = false))

  // Within the window, the pointer comes from an element or goes to one.
  useEventListener(document, 'dragenter', (event) => {
    if (isFromPage || event.relatedTarget) return
    dragover.value = true
    handlers[0]?.onEnter?.()
  })
  useEventListener(document, 'dragleave', (event) => {
    if (isFromPage || event.relatedTarget) return
    dragover.value = false
    handlers[0]?.onLeave?.()
  })
  useEventListener(document, 'dragover', (event) => {
    if (isFromPage || event.defaultPrevented) return
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'copy'
  })
  useEventListener(document, 'drop', (event) => {
    dragover.value = false
    if (isFromPage || event.defaultPrevented) return
    // Else the window would leave the launcher and show the file.
    event.preventDefault()
    handlers[0]?.onDrop?.(event.dataTransfer!)
  })

  function registerHandler(handler: DropHandler) {
    handlers.unshift(handler)
    return () => void handlers.splice(handlers.indexOf(handler), 1)
  }
  return { dragover: readonly(dragover), registerHandler }
}

/** Gives the page what is dropped on the window, for as long as it is there. `dragover` tells that something may be. */
export function useDropHandler(handler: DropHandler) {
  const { dragover, registerHandler } = injection(kDropHandle)
  let remove: (() => void) | undefined
  onMounted(() => (remove = registerHandler(handler)))
  onUnmounted(() => remove?.())
  return { dragover }
}
