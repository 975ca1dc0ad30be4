import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { press } from '../driver/rows.ts'
import { readGameReport } from '../world/game/buildGame.ts'
import { serveJavaRuntimes } from '../world/javaRuntimes.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { serveModLoaders } from '../world/modLoaders.ts'
import { World } from '../world/World.ts'

/** Clicks the launch button when it shows this text and is no longer busy. */
const play = (page: Page, text: string, count = 1) => page.locator(`#launch-button[aria-busy=false] ::-p-text(${text})`).click({ count, delay: 100 })

journey('a new player installs the game, plays it, reads its log, and goes on with Fabric', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world, ['ready', 'hang'])
    await serveModLoaders(world)
    await serveJavaRuntimes(world)
    await home.configure({ httpProxy: world.proxy, httpProxyEnabled: true, globalHideLauncher: false, globalShowLog: true })
    const launcher = await start({ world })
    const page = await launcher.page()
    for (const button of ['Next', 'Next', 'Start']) await press(page, button)
    await page.locator('.driver-popover-close-btn').click()

    /** Launches the game, waits for its log, and stops the game. Returns its command line from the log. */
    async function playOnce() {
      // Clicked twice, as many users start programs with a double click.
      await play(page, 'Launch', 2)
      const log = await launcher.page(/logger\.html/)
      // The text is read only after this message, so that the report is already in the log.
      await log.locator('::-p-text(Reloading ResourceManager)').wait()
      const text = await log.$eval('body', (body) => body.innerText)
      // The double click must have started one game, not two.
      expect(text.match(/Stand-in game/g)).toHaveLength(1)
      await play(page, 'Stop')
      await press(page, 'Yes')
      await page.locator('#launch-button ::-p-text(Launch)').wait()
      // The next run looks for a log window by the same pattern, and must not find this one.
      await log.close()
      return readGameReport(text).properties['sun.java.command']
    }
    // Browsers return computed colours in the rgb() form, whatever form the style sheet uses.
    const getColor = () => page.$eval('#launch-button', (button) => getComputedStyle(button).backgroundColor)
    await expect.poll(getColor, { message: 'the strong button of the page' }).toBe('rgb(47, 116, 184)')
    await page.locator('::-p-text(Click to install this version)').click()
    expect(await playOnce()).toMatch(/^net\.minecraft/)

    await press(page, 'Create Game')
    // The list is opened with the keyboard, and the click below takes its first version.
    await (await page.waitForSelector('::-p-aria([name="Fabric"][role="combobox"])'))!.focus()
    await page.keyboard.press('Enter')
    await page.locator('.v-menu .v-virtual-scroll .v-list-item').click()
    await press(page, 'Create')
    // Until the new game is the selected one, the launch button would still start the previous
    // game.
    await page.waitForSelector('nav [aria-label*="fabric"][aria-current]')
    expect(await playOnce()).toMatch(/^net\.fabricmc/)
  } finally {
    await world.close()
  }
})
