import { readFile } from 'node:fs/promises'
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { answerFileDialogs } from '../driver/answerFileDialogs.ts'
import type { Display } from '../driver/display.ts'
import { journey } from '../driver/journey.ts'

const getEntries = (page: Page) => page.$$eval('nav [draggable=true]', (entries) => entries.map((entry) => entry.getAttribute('aria-label')))

/** Drags an entry of the side bar onto another one. `share` is the vertical position on it, from 0 to 1. */
async function drag(page: Page, display: Display, from: string, to: string, share: number) {
  const getPlace = (name: string, share: number) =>
    page.$eval(
      `nav [aria-label="${name}"]`,
      (entry, share) => {
        const { left, top, width, height } = entry.getBoundingClientRect()
        return [Math.round(screenX + left + width / 2), Math.round(screenY + top + height * share)]
      },
      share,
    )
  // Wait until the animation of the last move has ended.
  await page.waitForFunction(() => !document.querySelector('nav')!.getAnimations({ subtree: true }).length)
  const [x, y] = await getPlace(to, share)
  await display.xdotool('mousemove', ...(await getPlace(from, 0.5)), 'mousedown', 1)
  for (const offset of [20, 10, 0]) await display.xdotool('mousemove', '--sync', x, y + offset, 'sleep', 0.1)
  // The entry can be dropped when the page shows the indicator of its new place.
  await page.waitForSelector('nav .indicator')
  await display.xdotool('mouseup', 1)
}

journey('instances stand where the user puts them, and one is always chosen', async ({ home, display, start }) => {
  await home.skipSetup({ locale: 'en' })
  const first = await start()
  const page = await first.page()
  await expect.poll(() => getEntries(page)).toEqual(['Minecraft'])
  for (const name of ['Castle', 'Village', 'Island']) await first.call('InstanceService', 'createInstance', { name })
  await expect.poll(() => getEntries(page)).toEqual(['Minecraft', 'Castle', 'Village', 'Island'])

  // Before the window has its final position, the mouse would miss the entries.
  await expect.poll(() => page.evaluate(() => screenX + outerWidth)).toBeLessThan(1280)
  await drag(page, display, 'Island', 'Minecraft', 0.9)
  await expect.poll(() => getEntries(page)).toEqual(['Minecraft', 'Island', 'Castle', 'Village'])
  // The entry is dropped slightly above the middle of the icon, which groups the two games.
  await drag(page, display, 'Village', 'Castle', 0.33)
  await expect.poll(() => getEntries(page)).toEqual(['Minecraft', 'Island', 'Castle, Village'])

  await page.locator('nav [aria-label="Island"]').click()
  await page.waitForSelector('nav [aria-label="Island"][aria-current]')

  const shortcut = home.path('Desktop/Island.desktop')
  await answerFileDialogs(page, shortcut)
  await page.locator('nav [aria-label="Island"]').click({ button: 'right' })
  await first.click('Create Desktop Shortcut')
  await expect.poll(() => readFile(shortcut, 'utf8').catch(() => '')).toMatch(/Exec=.*launch.*Island/)
  await first.quit()
  const second = await start()
  const nextPage = await second.page()
  await nextPage.waitForSelector('nav [aria-label="Island"][aria-current]')
  expect(await getEntries(nextPage)).toEqual(['Minecraft', 'Island', 'Castle, Village'])

  const { instances } = await second.call('InstanceService', 'getSharedInstancesState')
  const remove = (name: string) => second.call('InstanceService', 'deleteInstance', instances.find((instance: any) => instance.name === name).path)
  await remove('Island')
  await nextPage.waitForSelector('nav [aria-current]:not([aria-label="Island"])')
  for (const name of ['Village', 'Minecraft', 'Castle']) await remove(name)
  await expect.poll(() => getEntries(nextPage)).toEqual(['Minecraft'])
})
