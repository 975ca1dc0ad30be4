import type { Page } from 'puppeteer-core'

/** The names of what the list of a page shows, from top to bottom. */
export const listRows = (page: Page) => page.$$eval('#left-pane [role=listitem][aria-label]', (rows) => rows.map((row) => row.getAttribute('aria-label')))

/** Narrows a selector of rows to Modrinth's. Both markets have the same projects, and the one that answers first stands first. */
export const OF_MODRINTH = ':has(.icon-modrinth)'

/** Chooses something from the menu that a right click on a row opens. */
export async function chooseForRow(page: Page, row: string, text: string) {
  await page.locator(`#left-pane [aria-label="${row}"]`).click({ button: 'right' })
  await page.locator(`.v-menu ::-p-text(${text})`).click()
}

export const press = (page: Page, name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).click()
