import { ref, shallowRef } from 'vue'

export interface TooltipContent {
  text: string
  color?: string
  /** Pictures with their texts, in a row. */
  items?: { icon: string; text: string }[]
  /** Texts, one below the other. */
  list?: string[]
}

export interface TooltipRequest extends TooltipContent {
  element: Element
  direction: 'top' | 'bottom' | 'left' | 'right'
  /** The middle of that side of the element, in the window. */
  x: number
  y: number
}

/** Long enough that a pointer on its way somewhere else opens nothing. */
const DELAY = 100

// A window has one tooltip, which `AppSharedTooltip` draws: thousands of elements with one each would be slow.
const isShown = ref(false)
/** The elements under the pointer or with the focus, the innermost last. It is the one that shows. */
const stack = shallowRef<TooltipRequest[]>([])

let timer: ReturnType<typeof setTimeout> | undefined
function setValue(shown: boolean) {
  clearTimeout(timer)
  timer = setTimeout(() => (isShown.value = shown), DELAY)
}

export const useSharedTooltipState = () => ({ isShown, stack, setValue })
