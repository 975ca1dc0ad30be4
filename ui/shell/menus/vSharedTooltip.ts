import type { ObjectDirective } from 'vue'
import { useSharedTooltipState, type TooltipContent, type TooltipRequest } from './sharedTooltip.ts'

type Content = string | TooltipContent
/** Content of the tooltip, or a function that returns it each time the tooltip opens. */
type Value = Content | (() => Content)
type Direction = 'left' | 'right' | 'bottom'

const values = new WeakMap<Element, Value>()
const { isShown, stack, setValue } = useSharedTooltipState()

/** `v-shared-tooltip="text"` opens a tooltip above the element, or on the side that a modifier names. */
export const vSharedTooltip: ObjectDirective<HTMLElement, Value, Direction> = {
  mounted(element, { value, modifiers }) {
    values.set(element, value)
    const direction = (['left', 'right', 'bottom'] as const).find((side) => modifiers[side]) ?? 'top'

    const enter = () => {
      forget(element)
      stack.value = [...stack.value, { ...getContent(element), ...getAnchor(element, direction), direction, element }]
      isShown.value = false
      setValue(true)
    }
    element.addEventListener('pointerenter', enter)
    element.addEventListener('pointerleave', () => leave(element))
    // Focus by keyboard opens the tooltip, too. While capturing, the innermost element comes last, as with "pointerenter".
    element.addEventListener('focusin', ({ target }) => (target as Element).matches(':focus-visible') && enter(), { capture: true })
    element.addEventListener('focusout', () => leave(element))
    // Closes the tooltip on a click: the user knows what the element is for, and a menu that the click has opened must not be covered.
    const dismiss = () => {
      forget(element)
      setValue(false)
    }
    element.addEventListener('click', dismiss)
    element.addEventListener('contextmenu', dismiss)
  },
  updated: (element, { value }) => void values.set(element, value),
  unmounted: leave,
}

function leave(element: Element) {
  if (!stack.value.some((request) => request.element === element)) return
  forget(element)
  setValue(stack.value.length > 0)
}

function forget(element: Element) {
  stack.value = stack.value.filter((request) => request.element !== element)
}

function getContent(element: Element): TooltipContent {
  const value = values.get(element)!
  const content = typeof value === 'function' ? value() : value
  return typeof content === 'string' ? { text: content, color: 'black' } : content
}

function getAnchor(element: Element, direction: TooltipRequest['direction']) {
  const isBeside = direction === 'left' || direction === 'right'
  const { top, height } = element.getBoundingClientRect()
  // In the side bar, the tooltip opens beside the whole bar, so that it does not cover the next button.
  const { left, width } = ((isBeside && element.closest('.v-navigation-drawer')) || element).getBoundingClientRect()
  return {
    x: left + (direction === 'left' ? 0 : direction === 'right' ? width : width / 2),
    y: top + (isBeside ? height / 2 : direction === 'bottom' ? height : 0),
  }
}
