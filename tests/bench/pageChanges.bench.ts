import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { Launcher } from '../driver/Launcher.ts'
import { createModJar } from '../world/markets/createModJar.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { serveNews } from '../world/news.ts'
import { World } from '../world/World.ts'
import { type Measurement, median } from './Benchmark.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 5
const MODS = 200
/** Pause before each simulated click, in which a user would look at the page, in ms. */
const LOOK = 1000
/** Time for which a simulated click presses the mouse button, in ms. */
const PRESS = 80
const SLOW = 6

/** A link that the user clicks, and the text that the next page then shows. */
interface Road {
  name: string
  from: string
  link: string
  element: string
  text: string
}

const ROADS: Road[] = [
  { name: 'from a game to its mods', from: '/save', link: 'nav a[href*="/mods"]', element: '#left-pane .place', text: 'mod' },
  { name: 'to the settings', from: '/home', link: 'nav a[href*="/setting"]', element: 'main section', text: 'Language' },
  { name: 'to the store', from: '/home', link: 'nav a[href*="/store"]', element: 'main section', text: 'Popular Modpacks' },
  { name: 'to "My Stuff"', from: '/home', link: 'nav a[href*="/me"]', element: 'main section', text: 'News' },
  { name: 'to another game', from: '/home', link: 'nav [aria-label="Castle"]', element: 'main h1', text: 'Castle' },
  { name: "to a game's settings", from: '/home', link: 'main [aria-label="Base Settings"]', element: 'main .panel', text: 'Name' },
]

/** Measures how long the next page takes: on the first visit, on later ones, and on a slow processor. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const world = await World.start()
    serveMarkets(world, [{ slug: 'islands', title: 'Islands', kind: 'modpack', versions: [{ number: '1.0', file: { name: 'islands.mrpack', content: '' } }] }])
    serveNews(world, ['Trials', 'A new snapshot', 'The sound of rain'])
    await home.configure({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const launcher = await Launcher.start({ home, display, world, env: MARKET_KEYS })
    try {
      await createGames(launcher)
      const page = await launcher.page()
      const measurements: Measurement[] = []
      for (const road of ROADS) measurements.push(await measureRoad(page, road))
      return measurements
    } finally {
      await launcher.quit()
      await world.close()
    }
  })

async function createGames(launcher: Launcher) {
  const create = (name: string): Promise<string> => launcher.call('InstanceService', 'createInstance', { name, runtime: { minecraft: '1.20.1' } })
  await create('Castle')
  const mods = join(await create('Island'), 'mods')
  await mkdir(mods, { recursive: true })
  for (let index = 0; index < MODS; index++) {
    await writeFile(join(mods, `${index}.jar`), await createModJar({ id: `mod${index}`, version: '1.0.0' }))
  }
}

async function measureRoad(page: Page, road: Road): Promise<Measurement> {
  const times: Record<'first' | 'again' | 'slow', number[]> = { first: [], again: [], slow: [] }
  for (let round = 0; round < ROUNDS; round++) {
    await begin(page, road)
    times.first.push(await follow(page, road))
    await begin(page, road, false)
    times.again.push(await follow(page, road))
    await begin(page, road)
    await page.emulateCPUThrottling(SLOW)
    times.slow.push(await follow(page, road))
    await page.emulateCPUThrottling(null)
  }
  const [first, again, slow] = Object.values(times).map((list) => Math.round(median(list)))
  return {
    what: road.name,
    ours: `${first} ms, then ${again} ms, and ${slow} ms on a processor ${SLOW} times slower`,
    goal: 'at most 100 ms, and 500 ms',
    isMet: Math.max(first, again) <= 100 && slow <= 500,
  }
}

/** Opens the page from which the measured click starts. `isNew` reloads it, so that no other page is loaded yet. */
async function begin(page: Page, { from }: Road, isNew = true) {
  await page.locator('nav [aria-label="Island"]').click()
  await page.waitForSelector('nav [aria-label="Island"][aria-current]')
  await page.evaluate((from) => void (location.hash = `#${from}`), from)
  if (isNew) await page.reload()
  await page.waitForSelector('main h1')
  await sleep(LOOK)
}

async function follow(page: Page, { link, element, text }: Road): Promise<number> {
  const time = page.evaluate(timeNextPage, element, text)
  await page.click(link, { delay: PRESS })
  return time
}

/** Runs in the page. Returns the time from the next click to the end of the first frame with the text, in ms. */
function timeNextPage(selector: string, text: string) {
  return new Promise<number>((resolve) => {
    const start = ({ timeStamp }: Event) => {
      const isShown = () =>
        [...document.querySelectorAll(selector)].some((element) => element.textContent.includes(text) && element.checkVisibility({ opacityProperty: true }))
      const look = () => {
        if (!isShown()) return void requestAnimationFrame(look)
        // The callback runs right before the frame is painted. A task with high priority then runs before the page's remaining work.
        void scheduler.postTask(() => resolve(performance.now() - timeStamp), { priority: 'user-blocking' })
      }
      requestAnimationFrame(look)
    }
    addEventListener('click', start, { once: true, capture: true })
  })
}
