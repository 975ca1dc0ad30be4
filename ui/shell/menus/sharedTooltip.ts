import { ref, shallowRef } from 'vue'

export interface TooltipContent {
  text: string
  color?: string
  items?: { icon: string; text: string }[]
  list?: string[]
}

export interface TooltipRequest extends TooltipContent {
  element: Element
  direction: 'top' | 'bottom' | 'left' | 'right'
  /** Position of the tooltip: the centre of this side of the element, in pixels from the window's top left corner. */
  x: number
  y: number
}

/** Delay before a tooltip opens or closes, in ms. A pointer that only passes by opens none. */
const DELAY = 100

// All elements share one tooltip, which `AppSharedTooltip` draws: a tooltip for each of thousands of elements would be slow.
const isShown = ref(false)
/** Tooltips of all elements under the pointer or with the focus, the innermost last. Only the last one is shown. */
const stack = shallowRef<TooltipRequest[]>([])

let timer: ReturnType<typeof setTimeout> | undefined
function setValue(shown: boolean) {
  clearTimeout(timer)
  timer = setTimeout(() => (isShown.value = shown), DELAY)
}

export const useSharedTooltipState = () => ({ isShown, stack, setValue })
