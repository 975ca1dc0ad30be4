import { useEventListener } from '@vueuse/core'
import { onMounted, onUnmounted, readonly, ref, type InjectionKey } from 'vue'
import { injection } from '../models/injection.ts'

/** What a page does with files, links and texts that are dragged into the window. */
interface DropHandler {
  onEnter?(): void
  onLeave?(): void
  onDrop?(data: DataTransfer): void
}

type DropHandlerRegistry = ReturnType<typeof useDropHandlerRegistry>
export const kDropHandle: InjectionKey<DropHandlerRegistry> = Symbol('DropHandle')

/** Takes whatever is dropped on the window, and files that are pasted, to the page that was opened last. */
export function useDropHandlerRegistry() {
  const dragover = ref(false)
  /** The newest first. */
  let handlers: DropHandler[] = []

  /** What begins on the page itself belongs to those who made it draggable. */
  let isFromPage = false
  useEventListener(document, 'dragstart', () => void (isFromPage = true))
  useEventListener(document, 'dragend', () => void (isFromPage = false))

  // Files would otherwise be refused, or take the launcher's place in the window.
  function accept(event: DragEvent) {
    if (isFromPage || event.defaultPrevented) return false
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'copy'
    return true
  }
  /** Within the window, the pointer comes from an element and goes to another. */
  const isAtEdge = ({ relatedTarget }: DragEvent) => !isFromPage && !relatedTarget

  useEventListener(document, 'dragover', accept)
  useEventListener(document, 'dragenter', (event) => {
    accept(event)
    if (!isAtEdge(event)) return
    dragover.value = true
    handlers[0]?.onEnter?.()
  })
  useEventListener(document, 'dragleave', (event) => {
    if (!isAtEdge(event)) return
    dragover.value = false
    handlers[0]?.onLeave?.()
  })
  useEventListener(document, 'drop', (event) => {
    dragover.value = false
    if (accept(event)) handlers[0]?.onDrop?.(event.dataTransfer!)
    // What was moved within the page may be gone from its old place, and then its end is not told.
    isFromPage = false
  })
  // Whoever works with keys brings files in this way. What is pasted into a text field is the field's.
  useEventListener(document, 'paste', (event) => {
    if (event.defaultPrevented || !event.clipboardData!.files.length || (event.target as Element).matches('input, textarea')) return
    event.preventDefault()
    handlers[0]?.onDrop?.(event.clipboardData!)
  })

  function registerHandler(handler: DropHandler) {
    handlers = [handler, ...handlers]
    return () => void (handlers = handlers.filter((other) => other !== handler))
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
