import { useEventListener } from '@vueuse/core'
import { onMounted, onUnmounted, readonly, ref, type InjectionKey } from 'vue'
import { injection } from '../models/injection.ts'

interface DropHandler {
  onEnter?(): void
  onLeave?(): void
  onDrop?(data: DataTransfer): void
}

type DropHandlerRegistry = ReturnType<typeof useDropHandlerRegistry>
export const kDropHandle: InjectionKey<DropHandlerRegistry> = Symbol('DropHandle')

/** Passes everything that is dropped on the window, and pasted files, to the page that was opened last. */
export function useDropHandlerRegistry() {
  const dragover = ref(false)
  /** Handlers of the open pages, newest first. Only the first one is called. */
  let handlers: DropHandler[] = []

  /** Whether an element of the page is being dragged. The component that made the element draggable handles the drop. */
  let isFromPage = false
  useEventListener(document, 'dragstart', () => void (isFromPage = true))
  useEventListener(document, 'dragend', () => void (isFromPage = false))

  // Prevents the browser from refusing a dragged file, or from opening it in place of the launcher.
  function accept(event: DragEvent) {
    if (isFromPage || event.defaultPrevented) return false
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'copy'
    return true
  }
  /** Whether the pointer enters or leaves the window. Between two elements of the page, `relatedTarget` is set. */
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
    // Reset this here, too: if the drop has removed the dragged element from its old place, the browser fires no "dragend".
    isFromPage = false
  })
  // Pasted files are handled like dropped ones, for users without a mouse. Text fields handle their own "paste".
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

/** Handles drops on the window while the component is mounted. `dragover` tells whether something is being dragged over the window. */
export function useDropHandler(handler: DropHandler) {
  const { dragover, registerHandler } = injection(kDropHandle)
  let remove: (() => void) | undefined
  onMounted(() => (remove = registerHandler(handler)))
  onUnmounted(() => remove?.())
  return { dragover }
}
