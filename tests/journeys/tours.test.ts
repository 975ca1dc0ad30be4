/*
 * Walks through the help tours of several pages in one launcher, whose markets offer a single
 * modpack. On each route, the tour is started with Help and followed to its end with the button of
 * its popover.
 */
import { journey } from '../driver/journey.ts'
import { press } from '../driver/rows.ts'
import { createArchive } from '../support/createArchive.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { World } from '../world/World.ts'

journey('each page that has something to explain points at it', async ({ home, start }) => {
  const world = await World.start()
  try {
    const file = { name: 'sky.mrpack', content: await createArchive({ 'modrinth.index.json': {} }) }
    serveMarkets(world, [{ slug: 'sky', title: 'Sky', kind: 'modpack', versions: [{ number: '1.0', file }] }])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const page = await (await start({ world, env: MARKET_KEYS })).page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    // Maps each route to the ids of the elements that its tour points at. Their order counts, as
    // the loop expects them one by one.
    const tours: Record<string, string[]> = {
      home: ['user-avatar', 'create-instance-button', 'launch-button', 'feedback-button'],
      mods: ['search-text-field', 'left-pane', 'right-pane', 'default-source-button'],
      'base-setting': ['instance-icon', 'java-list', 'java-import'],
      me: ['hide-news-button', 'my-stuff-header'],
      store: ['popular-modpacks', 'search-text-field', 'search-result', 'search-category'],
    }
    for (const [route, steps] of Object.entries(tours)) {
      await page.evaluate((route) => void (location.hash = `#/${route}`), route)
      // Waits for the element of the page that is loaded last.
      await page.waitForSelector(`#${steps[route === 'store' ? 2 : 0]}`)
      await press(page, 'Help')
      for (const id of steps) {
        // The tour may highlight the element itself or one that contains it, so both match.
        await page.waitForSelector(`.driver-active-element:is(#${id}, :has(#${id}))`)
        await page.locator('.driver-popover-next-btn').click()
      }
      // The popover has to be gone before the next route is opened, or the old tour could still
      // cover the page.
      await page.waitForSelector('.driver-popover', { hidden: true })
    }
  } finally {
    await world.close()
  }
})
