import { Frame } from 'puppeteer-core'

const waitForSelector = Frame.prototype.waitForSelector as (this: Frame, selector: string, options?: object) => ReturnType<Frame['waitForSelector']>

// Makes Puppeteer check for an element repeatedly. By default, it only does so when elements are added or removed, and misses changed texts.
Frame.prototype.waitForSelector = function (this: Frame, selector: string, options?: object) {
  return waitForSelector.call(this, selector, { polling: 50, ...options })
} as Frame['waitForSelector']
