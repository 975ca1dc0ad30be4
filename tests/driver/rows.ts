import type { Page } from 'puppeteer-core'

/** Names of the rows in a page's list, from top to bottom. */
export const listRows = (page: Page) => page.$$eval('#left-pane [role=listitem][aria-label]', (rows) => rows.map((row) => row.getAttribute('aria-label')))

/** Limits a selector of rows to projects of Modrinth. Both markets have the same projects, listed in the order of their answers. */
export const OF_MODRINTH = ':has(.icon-modrinth)'

/** Chooses an entry from a row's context menu. */
export async function chooseForRow(page: Page, row: string, text: string) {
  await page.locator(`#left-pane [aria-label="${row}"]`).click({ button: 'right' })
  await page.locator(`.v-menu ::-p-text(${text})`).click()
}

export const press = (page: Page, name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
