/*
 * Works the launcher with keys and follows `document.activeElement` to see where the focus goes.
 * The first journey covers a menu, the dialog it opens, right clicks and going back; the second
 * walks through a list of mods, its filter and the account menu, and then deletes the focused
 * game. Most moves are a key press followed by a look at the name of the focused element. The menu
 * key is sent through the display instead of the page, so the window itself needs the focus first.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import type { Display } from '../driver/display.ts'
import { journey } from '../driver/journey.ts'
import { listRows } from '../driver/rows.ts'
import { createArchive } from '../support/createArchive.ts'

/**
 * Gives the `aria-label` of the focused element, or its whole text if it has none. That text
 * includes nested elements, which is why some callers compare only a part or the end of it.
 */
const getFocused = (page: Page) => page.evaluate(() => document.activeElement!.getAttribute('aria-label') ?? document.activeElement!.textContent!)

/** Presses Tab until an element with this name has the focus. */
async function tabTo(page: Page, name: string) {
  const passed: string[] = []
  // Looks only at the last name, so Tab is pressed at least once, even if the element already has
  // the focus. A part of the name is enough: `Delete` would also stop at `Delete Game`.
  while (!passed.at(-1)?.includes(name)) {
    // Ends the loop after 40 stops if the name is not reached, with a message that lists all the
    // stops.
    expect(passed.length, `${name} is not among ${passed}`).toBeLessThan(40)
    await page.keyboard.press('Tab')
    passed.push(await getFocused(page))
  }
}

/** Presses the menu key, repeatedly if no menu opens: a key press can get lost on a busy machine. */
async function openMenu(page: Page, display: Display) {
  // An open menu has the focus, so that the arrow keys work.
  const isOpen = () => page.evaluate(() => !!document.activeElement!.closest('.v-menu'))
  // Each key press gets 60 checks, 50 ms apart, so about three seconds, before the next one. A
  // second press without this pause could hit a menu that is just opening.
  for (const end = Date.now() + 60_000; Date.now() < end;) {
    await display.xdotool('key', 'Menu')
    for (let tries = 0; tries < 60; tries++) {
      if (await isOpen()) return
      await sleep(50)
    }
  }
  throw new Error('No menu opens')
}

journey('menus and dialogs take the keys and give them back, and the browser shows no menu of its own', async ({ home, display, start }) => {
  await home.skipSetup({ locale: 'en' })
  const page = await (await start()).page()

  await (await page.waitForSelector('nav [aria-label="Minecraft"]'))!.focus()
  // Keys reach the window only after it has the focus.
  await page.waitForFunction(() => document.hasFocus())
  await openMenu(page, display)
  for (const item of ['Show game folder', 'Delete Game']) {
    await page.keyboard.press('ArrowDown')
    // The focus may move only after the key press has returned, so this waits for it before the
    // next arrow key.
    await expect.poll(() => getFocused(page)).toContain(item)
  }
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement!.closest('.v-dialog'))
  await page.keyboard.press('Escape')
  // The menu entry that opened the dialog has gone by now, so the focus must return to where the
  // menu was opened.
  await expect.poll(() => getFocused(page)).toBe('Minecraft')

  /** Whether the page leaves a right click to the browser's own context menu. */
  const isLeftToBrowser = (selector: string) =>
    page.$eval(selector, (element) => {
      const { left, top } = element.getBoundingClientRect()
      // `dispatchEvent` returns false once a listener has called `preventDefault`, which works
      // only on a cancelable event. True therefore means that the browser's menu would open.
      return element.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, composed: true, clientX: left + 5, clientY: top + 5 }))
    })
  expect(await isLeftToBrowser('h1')).toBe(false)
  await page.$eval('h1', (heading) => getSelection()!.selectAllChildren(heading))
  // Only the selection has changed since the last check, so it alone must bring the browser's menu
  // back.
  expect(await isLeftToBrowser('h1')).toBe(true)

  // Going back first closes an open menu, and only then returns to the last page.
  await page.click('nav a[href*="/store"]')
  await page.waitForSelector('#search-text-field')
  await (await page.waitForSelector('nav [aria-label="Minecraft"]'))!.focus()
  await openMenu(page, display)
  await page.evaluate(() => history.back())
  // Both conditions are checked at once: the menu has closed while the address is still that of
  // the store.
  await page.waitForFunction(() => !document.querySelector('.v-menu') && location.hash.startsWith('#/store'))
  await page.evaluate(() => history.back())
  await page.waitForSelector('h1')
})

journey('Tab leads past a list in one step, and the focus stays near what has gone', async ({ home, display, start }) => {
  await home.skipSetup({ locale: 'en' })
  const profiles = { alex: { id: 'alex', name: 'Alex', textures: { SKIN: { url: '' } } } }
  const user = { id: 'alex', username: 'Alex', authority: 'x://dev', invalidated: false, expiredAt: -1, profiles, selectedProfile: 'alex' }
  // Has to be on the disk before the start, as this journey never logs in.
  writeFileSync(join(home.data, 'user.json'), JSON.stringify({ users: { alex: user } }))
  const launcher = await start()
  const page = await launcher.page()
  await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
  const path = await launcher.call('InstanceService', 'createInstance', { name: 'Modded', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.0' } })
  mkdirSync(join(path, 'mods'))
  for (const name of ['Ants', 'Bees', 'Wasps']) {
    writeFileSync(join(path, 'mods', `${name}.jar`), await createArchive({ 'fabric.mod.json': { id: name.toLowerCase(), version: '1.0.0', name } }))
  }
  await page.locator('nav [aria-label="Modded"]').click()
  await expect.poll(() => listRows(page)).toEqual(['Ants', 'Bees', 'Wasps'])
  // At first, the page selects the mod that was read first, which may be any of them.
  await page.locator('#left-pane [aria-label="Ants"]').click()
  await page.locator('#right-pane h2 ::-p-text(Ants)').wait()

  await (await page.waitForSelector('[role=tab][aria-selected=true]'))!.focus()
  // Tab enters the list at the selected row, `Ants`, and the arrow key moves on to `Bees`. The
  // second Tab must leave the list, without a stop at `Wasps`.
  const stops: string[] = []
  for (const key of ['Tab', 'ArrowDown', 'Tab'] as const) {
    await page.keyboard.press(key)
    stops.push(await getFocused(page))
  }
  expect(stops).toEqual(['Ants', 'Bees', 'Search Mods'])

  await tabTo(page, 'Filter')
  await page.keyboard.press('Enter')
  await expect.poll(() => getFocused(page)).toContain('Sort by')
  await page.keyboard.press('Escape')
  // The focus goes to the search field, not to the button that opened the filter.
  await expect.poll(() => getFocused(page)).toBe('Search Mods')
  await tabTo(page, 'Disable')
  await page.keyboard.press('Enter')
  // The button now offers the opposite, and must not have lost the focus through the change.
  await expect.poll(() => getFocused(page)).toContain('Enable')

  await tabTo(page, 'Alex')
  await page.keyboard.press('Enter')
  await page.waitForSelector('.v-menu .v-list-item')
  await tabTo(page, 'Add Account')
  await page.keyboard.press('Escape')

  await (await page.waitForSelector('nav [aria-label="Modded"]'))!.focus()
  await openMenu(page, display)
  while (!(await getFocused(page)).endsWith('Delete Game')) await page.keyboard.press('ArrowDown')
  await page.keyboard.press('Enter')
  await page.waitForSelector('::-p-aria([name="Delete Game"][role="dialog"])')
  await tabTo(page, 'Delete')
  await page.keyboard.press('Enter')
  // The sidebar entry that had the focus has gone with its game, so the focus moves to the one
  // that is left.
  await expect.poll(() => getFocused(page)).toBe('Minecraft')
})
