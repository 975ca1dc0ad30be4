/*
 * Starts the launcher twice on the same home folder, first with a server that holds back its
 * answers, then with one that responds. The second start has to bring the game to the point where
 * it can be launched.
 */
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'

journey('an install that waits for a silent server ends with the launcher, and goes on at the next start', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    world.disturb(/libraries/, { delay: 600_000 })
    const first = await start({ world })
    const install = '#launch-button[aria-busy=false] ::-p-text(Install)'
    await (await first.page()).locator(install).click()
    await first.see('Install Minecraft Client')
    // Quitting earlier could end the launcher before the installation waits for a library at all.
    await expect.poll(() => world.requests.some(({ url }) => url.host.startsWith('libraries'))).toBe(true)

    // Fills the page's local storage, so that it cannot save anything when the launcher ends.
    await (
      await first.page()
    ).evaluate(() => {
      // Halves the size after each failed write, from 2 ** 20 characters down to 1, until not even
      // an entry with one space fits. The counter gives each entry its own key, so none replaces
      // another.
      for (let size = 2 ** 20, count = 0; size >= 1; count++) {
        try {
          localStorage.setItem(`full ${count}`, ' '.repeat(size))
        } catch {
          size /= 2
        }
      }
    })
    expect(await first.quit()).toBe(0)

    world.calm()
    const page = await (await start({ world })).page()
    await page.locator(install).click()
    await page.locator('#launch-button[aria-busy=false] ::-p-text(Launch)').wait()
  } finally {
    await world.close()
  }
})
