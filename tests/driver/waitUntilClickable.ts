import { ElementHandle, Locator } from 'puppeteer-core'
import { LONGEST_STEP } from '../support/longestWait.ts'

/** Timeout for an element that is covered or disabled, in ms. */
const TIMEOUT = LONGEST_STEP / 2

const { clickablePoint: findPoint, isIntersectingViewport } = ElementHandle.prototype
const { click } = Locator.prototype

// The page may replace an element after Puppeteer found it. Puppeteer would wait forever for the old element. These overrides
// make the click on it fail instead, so that Puppeteer searches again.
ElementHandle.prototype.isIntersectingViewport = async function (this: ElementHandle<Element>, options) {
  return (await this.evaluate((element) => !element.isConnected)) || isIntersectingViewport.call(this, options)
}
Locator.prototype.click = function (options) {
  return click.call(this.setWaitForEnabled(false), options)
}

// While a dialog opens, clicks on its buttons still reach the overlay behind it. So every click waits until the element itself
// would receive it.
ElementHandle.prototype.clickablePoint = async function (this: ElementHandle, offset) {
  const end = performance.now() + TIMEOUT
  for (;;) {
    const point = await findPoint.call(this, offset)
    const obstacle = await this.evaluate(waitUntilReached, point.x, point.y)
    if (!obstacle) return point
    if (performance.now() < end) continue
    const message = `What is to be clicked cannot be: ${obstacle}`
    // The error is logged too, as Puppeteer's locator repeats the click and drops the error.
    console.error(message)
    throw new Error(message)
  }
}

/** Waits briefly until a click at this point would reach the element. Otherwise, returns what prevents it. */
async function waitUntilReached(element: Node, x: number, y: number): Promise<string | undefined> {
  // A select shows its value above its input, so a click anywhere on the field counts.
  const taker = (element instanceof Element && element.closest('.v-field')) || element
  const isDisabled = () => element instanceof Element && element.matches(':disabled')
  let found: Element | null = null
  for (let tries = 0; tries < 10; tries++) {
    found = document.elementFromPoint(x, y)
    if (found && taker.contains(found) && !isDisabled()) return undefined
    // A timer in place of `requestAnimationFrame`, as covered windows may paint no frames.
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  if (isDisabled()) return 'it is disabled'
  return `${(found?.cloneNode(false) as Element | undefined)?.outerHTML ?? 'nothing'} takes the clicks`
}
