import { ElementHandle } from 'puppeteer-core'

/** How long something may lie over what is to be clicked. */
const TIMEOUT = 30_000

const findPoint = ElementHandle.prototype.clickablePoint

// While a dialog opens, its buttons stand still already, but clicks still go through them to the shade behind it.
// A user waits until a button can be pressed; so does every click and every movement of the mouse to an element.
ElementHandle.prototype.clickablePoint = async function (this: ElementHandle, offset) {
  const end = performance.now() + TIMEOUT
  for (;;) {
    const point = await findPoint.call(this, offset)
    const covering = await this.evaluate(waitUntilReached, point.x, point.y)
    if (!covering) return point
    if (performance.now() < end) continue
    const message = `This lies over what is to be clicked: ${covering}`
    // A locator tries again, and forgets why.
    console.error(message)
    throw new Error(message)
  }
}

/** Gives what takes the clicks at this point when, after a moment, it still isn't the element or a part of it. */
async function waitUntilReached(element: Node, x: number, y: number): Promise<string | undefined> {
  // A select shows its choice on top of its input. The whole field takes the click.
  const taker = (element instanceof Element && element.closest('.v-field')) || element
  let found: Element | null = null
  for (let tries = 0; tries < 10; tries++) {
    found = document.elementFromPoint(x, y)
    if (found && taker.contains(found)) return undefined
    // Covered windows paint no frames that one could wait for.
    await new Promise((resolve) => setTimeout(resolve, 20))
  }
  return (found?.cloneNode(false) as Element | undefined)?.outerHTML ?? 'nothing'
}
