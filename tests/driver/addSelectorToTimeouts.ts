import { Page, TimeoutError, type Locator } from 'puppeteer-core'

const createLocator = Page.prototype.locator as (this: Page, selector: string) => Locator<Element>

// Adds the selector to the message of Puppeteer's timeouts, as reports show several errors with the same message only once.
Page.prototype.locator = function (this: Page, selector: string) {
  const locator = createLocator.call(this, selector)
  for (const name of ['click', 'fill', 'hover', 'waitHandle'] as const) {
    const act = locator[name].bind(locator) as (...args: unknown[]) => Promise<unknown>
    const named = (...args: unknown[]) =>
      act(...args).catch((error) => {
        if (error instanceof TimeoutError) error.message += ` for ${selector}`
        throw error
      })
    Object.assign(locator, { [name]: named })
  }
  return locator
} as Page['locator']
