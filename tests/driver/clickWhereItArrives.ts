import { ElementHandle, Locator } from 'puppeteer-core'
import { LONGEST_STEP } from '../support/longestWait.ts'

/** How long something may keep clicks away from what is to be clicked. */
const TIMEOUT = LONGEST_STEP / 2

const { clickablePoint: findPoint, isIntersectingViewport } = ElementHandle.prototype
const { click } = Locator.prototype

// The page may replace an element between the moment when a locator finds it and the click. The library then waits for ever
// until the old one is in view or enabled. So it is told that both are true, fails to click, and looks for the new one.
ElementHandle.prototype.isIntersectingViewport = async function (this: ElementHandle<Element>, options) {
  return (await this.evaluate((element) => !element.isConnected)) || isIntersectingViewport.call(this, options)
}
Locator.prototype.click = function (options) {
  return click.call(this.setWaitForEnabled(false), options)
}

// While a dialog opens, its buttons stand still already, but clicks still go through them to the shade behind it.
// A user waits until a button can be pressed; so does every click and every movement of the mouse to an element.
ElementHandle.prototype.clickablePoint = async function (this: ElementHandle, offset) {
  const end = performance.now() + TIMEOUT
  for (;;) {
    const point = await findPoint.call(this, offset)
    const obstacle = await this.evaluate(waitUntilReached, point.x, point.y)
    if (!obstacle) return point
    if (performance.now() < end) continue
    const message = `What is to be clicked cannot be: ${obstacle}`
    // A locator tries again, and forgets why.
    console.error(message)
    throw new Error(message)
  }
}

/** Tells what is in the way when, after a moment, clicks at this point still don't reach the element. */
async function waitUntilReached(element: Node, x: number, y: number): Promise<string | undefined> {
  // A select shows its choice on top of its input. The whole field takes the click.
  const taker = (element instanceof Element && element.closest('.v-field')) || element
  const isDisabled = () => element instanceof Element && element.matches(':disabled')
  let found: Element | null = null
  for (let tries = 0; tries < 10; tries++) {
    found = document.elementFromPoint(x, y)
    if (found && taker.contains(found) && !isDisabled()) return undefined
    // Covered windows paint no frames that one could wait for.
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  if (isDisabled()) return 'it is disabled'
  return `${(found?.cloneNode(false) as Element | undefined)?.outerHTML ?? 'nothing'} takes the clicks`
}
