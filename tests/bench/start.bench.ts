import { once } from 'node:events'
import { rm } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { connectToBrowser, getPortFile } from '../driver/connectToBrowser.ts'
import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { startProcess } from '../driver/startProcess.ts'
import { type Measurement, median } from './Benchmark.ts'
import { getFirstPageTimes } from './firstPage.ts'
import { readMemory } from './readMemory.ts'
import { withHome } from './withHome.ts'

/** Number of starts that are not counted: they create the browser's profile and its cache of compiled scripts. */
const FIRST_ROUNDS = 2
const ROUNDS = 9

/** Time before the test connects to the page, in ms: requests to the page would slow down its start. */
const QUIET_TIME = 2000

/** Measures the time until the window is usable, in English and with separately loaded texts, and the memory in use. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const german = await Home.create()
    await german.skipSetup({ locale: 'de' })
    const [inEnglish, inGerman, empty]: number[][] = [[], [], []]
    let memory = 0
    for (let round = 0; round < FIRST_ROUNDS + ROUNDS; round++) {
      const english = await openLauncher(home, display)
      memory = english.memory
      inEnglish.push(english.wait)
      inGerman.push((await openLauncher(german, display)).wait)
      empty.push(await openEmptyWindow(home, display))
    }
    await german.remove()

    const [wait, germanWait, least] = [inEnglish, inGerman, empty].map((times) => median(times.slice(FIRST_ROUNDS)))
    return [
      {
        what: 'window usable',
        ours: `${wait} ms`,
        beside: `${least} ms for an empty window of the same browser`,
        goal: 'at most 200 ms more',
        isMet: wait - least <= 200,
      },
      {
        what: 'window usable in German',
        ours: `${germanWait} ms`,
        beside: `${wait} ms in English`,
        goal: 'at most 50 ms more',
        isMet: germanWait - wait <= 50,
      },
      { what: 'memory of the main process', ours: `${Math.round(memory)} MB`, goal: 'below 130 MB', isMet: memory < 130 },
    ]
  })

/** Starts and ends the launcher. Returns the time until its window was usable, in ms, and its memory in MB. */
async function openLauncher(home: Home, display: string) {
  const begin = Date.now()
  const launcher = await Launcher.start({ home, display })
  await sleep(QUIET_TIME)
  const { instance } = await (await launcher.page()).evaluate(getFirstPageTimes)
  const memory = await readMemory(launcher.pid)
  await launcher.quit()
  return { wait: Math.round(instance - begin), memory }
}

async function openEmptyWindow(home: Home, display: string): Promise<number> {
  const profile = home.path('empty')
  await rm(getPortFile(profile), { force: true })
  const flags = ['--no-first-run', '--disable-background-networking', ...(process.getuid?.() === 0 ? ['--no-sandbox'] : [])]
  const begin = Date.now()
  const args = [`--user-data-dir=${profile}`, ...flags, '--app=data:text/html,Empty']
  const browser = startProcess(await home.createBrowser(), args, { env: { ...process.env, HOME: home.folder, DISPLAY: display } })
  await sleep(QUIET_TIME)
  const [page] = await (await connectToBrowser(profile, browser)).pages()
  const end = await timeOfContent(page)
  browser.kill()
  await once(browser, 'exit')
  return end - begin
}

/** Time at which the page first showed content, in ms since 1970. */
async function timeOfContent(page: Page): Promise<number> {
  const getPaint = () => {
    const [paint] = performance.getEntriesByName('first-contentful-paint')
    return paint && Math.round(performance.timeOrigin + paint.startTime)
  }
  const time = await page.waitForFunction(getPaint, { polling: 50 })
  return (await time.jsonValue())!
}
