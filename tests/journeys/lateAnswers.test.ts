/*
 * Delays every answer by two seconds and measures how far the content of four pages jumps when the
 * answers arrive. For each page, the measurement begins in the loading state and ends when the
 * expected text is there and the network is quiet.
 */
import { expect } from 'vitest'
import { journey } from '../driver/journey.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { NEWEST, serveMinecraft } from '../world/minecraft.ts'
import { serveNews } from '../world/news.ts'
import { World } from '../world/World.ts'

journey('nothing moves from under the pointer when an answer arrives', async ({ home, start }) => {
  const world = await World.start()
  try {
    await serveMinecraft(world)
    serveNews(world, ['Trials', 'A new snapshot', 'The sound of rain', 'Old maps', 'Tall trees', 'Wide seas'])
    const version = { number: '1.0', gameVersions: [NEWEST], file: { name: 'file', content: '' } }
    const packs = ['Sky', 'Caves', 'Roads', 'Farms'].map((title) => ({ slug: title.toLowerCase(), title, kind: 'modpack' as const, versions: [version] }))
    const { catalogue } = serveMarkets(world, [...packs, { slug: 'lanterns', title: 'Lanterns', versions: [version] }])
    await home.skipSetup({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await start({ world, env: MARKET_KEYS })
    const page = await launcher.page()
    await page.waitForSelector('nav [aria-label="Minecraft"][aria-current]')
    await page.setViewport({ width: 800, height: 600 })

    /** Sum of the page's layout shift scores, which tell how far content jumped, from its loading state until it shows the text. */
    async function measureJumps(route: string, text: string): Promise<number> {
      // The delay keeps the loading state on screen long enough to start the observer. `calm`
      // comes first, so that the rules do not pile up from page to page.
      world.calm().disturb(/./, { delay: 2000 })
      await page.evaluate((route) => void (location.hash = route), route)
      await page.waitForSelector('main .v-skeleton-loader')
      // A handle leaves the array in the page, where the observer goes on filling it until the sum
      // is taken.
      const jumps = await page.evaluateHandle(() => {
        const jumps: number[] = []
        new PerformanceObserver((list) => jumps.push(...list.getEntries().map((entry) => (entry as any).value))).observe({ type: 'layout-shift' })
        return jumps
      })
      await launcher.see(text)
      // The page gets its content in several responses.
      await page.waitForNetworkIdle()
      return jumps.evaluate((jumps) => jumps.reduce((sum, jump) => sum + jump, 0))
    }
    const jumps = {
      store: await measureJumps('/store', 'Sky'),
      news: await measureJumps('/me', 'Trials'),
      modpack: await measureJumps(`/store/modrinth/${catalogue.find('caves').modrinthId}`, 'What Caves does.'),
      market: await measureJumps('/mods?source=remote', 'What Lanterns does.'),
    }
    // Sums up to 0.1 pass. Filtering the entries keeps their names, so a failure shows which page
    // jumped and how far.
    expect(Object.entries(jumps).filter(([, jump]) => jump > 0.1)).toEqual([])
  } finally {
    await world.close()
  }
})
