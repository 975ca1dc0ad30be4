/*
 * Drives the hooks and listeners of the tooltip directive with a minimal element instead of a DOM,
 * and checks what the shared state would show. Timers are faked, as a tooltip opens and closes
 * with a delay. The stack and the shown flag belong to the module, so both tests share them, and
 * each test leaves them closed and empty.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useSharedTooltipState } from './sharedTooltip.ts'
import { vSharedTooltip } from './vSharedTooltip.ts'

const { isShown, stack } = useSharedTooltipState()

/** Stand-in for an HTML element with a tooltip: a button of 10 × 10 pixels in the side bar. */
class TestElement extends EventTarget {
  constructor(text: string) {
    super()
    this.call('mounted', text)
  }
  getBoundingClientRect = () => ({ left: 0, top: 0, width: 10, height: 10 })
  /**
   * Plays the side bar: x becomes 0 + 96, not the button's 10, while y stays at half the button's
   * height, 5.
   */
  closest = () => ({ getBoundingClientRect: () => ({ left: 0, width: 96 }) })
  call(hook: 'mounted' | 'unmounted', value = '') {
    vSharedTooltip[hook]!(this as never, { value, modifiers: { right: true } } as never, null!, null!)
  }
  /** Browsers match ":focus-visible" after Tab, but not after a click. */
  matches = (selector: string) => selector === ':focus-visible' && this.isReachedByKey
  isReachedByKey = false
  point(event: 'pointerenter' | 'pointerleave' | 'focusin' | 'focusout') {
    this.dispatchEvent(new Event(event))
    // Equals the delay of the tooltip, so the pending timer fires before `point` returns.
    vi.advanceTimersByTime(100)
  }
}
const shown = () => isShown.value && stack.value.at(-1)?.text

beforeEach(() => void vi.useFakeTimers())

test('the innermost element under the pointer shows its tooltip beside the bar, as long as it is there', () => {
  const outer = new TestElement('outer')
  const inner = new TestElement('inner')
  outer.point('pointerenter')
  inner.point('pointerenter')
  expect([shown(), stack.value[1].x, stack.value[1].y]).toEqual(['inner', 96, 5])

  // An element that is removed gets no "pointerleave", so unmounting must take its request off the
  // stack.
  inner.call('unmounted')
  vi.advanceTimersByTime(100)
  expect(shown()).toBe('outer')
  outer.point('pointerleave')
  expect(shown()).toBe(false)
})

test('whoever comes by keyboard sees the tooltip, and whoever clicks does not', () => {
  const element = new TestElement('text')
  element.point('focusin')
  expect(shown()).toBe(false)
  element.isReachedByKey = true
  element.point('focusin')
  expect(shown()).toBe('text')
  element.point('focusout')
  expect(shown()).toBe(false)
})
