import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { expect, vi } from 'vitest'
import { journey } from '../driver/journey.ts'
import { hasXClient } from '../support/conditions.ts'

journey('the window keeps its place, comes back when the program is started again, and ends it when closed', async ({ home, start, display }) => {
  await home.skipSetup({ locale: 'en' })
  const findWindow = () => display.xdotool('search', '--onlyvisible', '--name', '^Ostrel Launcher')
  const getPlace = async () => {
    const [, ...place] = (await display.xdotool('getwindowgeometry', '--shell', await findWindow())).split('\n')
    // A launcher that does not know the displays leaves the position to the system.
    return place.slice(hasXClient ? 0 : 2).join(' ')
  }

  const control = (page: Page, operation: string) => page.evaluate((name) => (window as any).windowController[name](), operation)

  const first = await start()
  const firstPage = await first.page()
  // Before the window has the focus, it may still be outside the screen and about to move.
  await firstPage.waitForFunction(() => document.hasFocus())
  // The window's name and state reach the screen later than the page.
  const window = await vi.waitFor(findWindow, 60_000)
  await display.xdotool('windowmove', '--sync', window, 150, 120, 'windowsize', '--sync', window, 900, 500)
  await sleep(200)
  const place = await getPlace()
  await control(firstPage, 'maximize')
  await expect.poll(getPlace).toContain('WIDTH=1280')
  await first.quit()

  const launcher = await start()
  const page = await launcher.page()
  await expect.poll(getPlace).toContain('WIDTH=1280')
  await control(page, 'maximize')
  await expect.poll(getPlace).toBe(place)

  for (const args of [[], ['tarq://launcher/nowhere']]) {
    await control(page, 'hide')
    await expect.poll(() => findWindow().catch(() => '')).toBe('')
    expect(await (await start({ args })).exited()).toBe(0)
    await expect.poll(getPlace).toBe(place)
  }

  await display.xdotool('windowactivate', '--sync', await findWindow(), 'key', 'alt+F4')
  expect(await launcher.exited()).toBe(0)
})
