import type { Page } from 'puppeteer-core'

export const listRows = (page: Page) => page.$$eval('#left-pane [role=listitem][aria-label]', (rows) => rows.map((row) => row.getAttribute('aria-label')))

/** CSS selector to add to that of a row, so that it finds only projects of Modrinth: both markets have the same ones. */
export const OF_MODRINTH = ':has(.icon-modrinth)'

export async function chooseForRow(page: Page, row: string, text: string) {
  await page.locator(`#left-pane [aria-label="${row}"]`).click({ button: 'right' })
  await page.locator(`.v-menu ::-p-text(${text})`).click()
}

export const press = (page: Page, name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
