import { Frame } from 'puppeteer-core'

const waitForSelector = Frame.prototype.waitForSelector as (this: Frame, selector: string, options?: object) => ReturnType<Frame['waitForSelector']>

// By default the library looks again when elements come and go, and so misses a text that changes in its place.
Frame.prototype.waitForSelector = function (this: Frame, selector: string, options?: object) {
  return waitForSelector.call(this, selector, { polling: 50, ...options })
} as Frame['waitForSelector']
