import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'

journey('menus and dialogs take the keys and give them back, and the browser shows no menu of its own', async ({ home, display, start }) => {
  await home.skipSetup({ locale: 'en' })
  const page = await (await start()).page()
  const getFocused = () => page.evaluate(() => document.activeElement!.getAttribute('aria-label') ?? document.activeElement!.textContent!)

  await (await page.waitForSelector('nav [aria-label="Minecraft"]'))!.focus()
  await display.xdotool('key', 'Menu')
  // The menu takes the first arrow as soon as it is there.
  await page.waitForFunction(() => document.activeElement!.closest('.v-menu'))
  for (const item of ['Show game folder', 'Delete Game']) {
    await page.keyboard.press('ArrowDown')
    await expect.poll(getFocused).toContain(item)
  }
  await page.keyboard.press('Enter')
  await page.waitForFunction(() => document.activeElement!.closest('.v-dialog'))
  await page.keyboard.press('Escape')
  await expect.poll(getFocused).toBe('Minecraft')

  /** Whether a right click is left to the browser. */
  const isLeftToBrowser = (selector: string) =>
    page.$eval(selector, (element) => {
      const { left, top } = element.getBoundingClientRect()
      return element.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, composed: true, clientX: left + 5, clientY: top + 5 }))
    })
  expect(await isLeftToBrowser('h1')).toBe(false)
  await page.$eval('h1', (heading) => getSelection()!.selectAllChildren(heading))
  expect(await isLeftToBrowser('h1')).toBe(true)
})
