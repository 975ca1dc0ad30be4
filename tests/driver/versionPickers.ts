import type { Page } from 'puppeteer-core'

export const click = (page: Page, role: string, name: string) => page.locator(`::-p-aria([role="${role}"][name="${name}"])`).click()

/** Opens the list of versions of the game or a loader, and chooses the first one that contains the text. */
export async function choose(page: Page, name: string, text = '') {
  await click(page, 'combobox', name)
  await page.waitForFunction(() => document.activeElement?.getAttribute('aria-label') === 'Filter')
  await page.waitForSelector('.v-menu .v-virtual-scroll .v-list-item')
  await page.keyboard.type(text)
  await page.keyboard.press('Enter')
}
