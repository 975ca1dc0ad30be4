import { Launcher } from '../driver/Launcher.ts'
import type { Measurement } from './Benchmark.ts'
import { withHome } from './withHome.ts'

const CHANGES = 20_000

/** Measures the speed of messages between pages and the main process. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const launcher = await Launcher.start({ home, display })
    const page = await launcher.page()
    const { single, ten } = await page.evaluate(measureCalls)

    await page.evaluate(() => void window.open('/index.html?second', 'app'))
    const second = await launcher.page(/\?second/)
    await second.waitForFunction(() => 'serviceChannels' in window)
    const arrivals = Promise.all([page, second].map((each) => each.evaluate(waitForChanges, CHANGES)))
    const begin = await page.evaluate(makeChanges, CHANGES)
    const rate = CHANGES / ((Math.max(...(await arrivals)) - begin) / 1000)

    return [
      { what: 'a call from a page to the main process', ours: `${single.toFixed(2)} ms`, goal: '1 ms', isMet: single <= 1 },
      { what: 'ten calls at once', ours: `${ten.toFixed(2)} ms`, goal: 'under 3 ms', isMet: ten < 3 },
      {
        what: 'mutations that reach two windows',
        ours: `${Math.round(rate)} a second`,
        goal: '5000 a second',
        isMet: rate >= 5000,
      },
    ]
  })

// The following functions run in pages of the launcher.

async function measureCalls() {
  const base = (window as any).serviceChannels.open('BaseService')
  const time = async (rounds: number, round: () => Promise<unknown>) => {
    const begin = performance.now()
    for (let index = 0; index < rounds; index++) await round()
    return (performance.now() - begin) / rounds
  }
  const call = () => base.call('getMemoryStatus')
  await time(200, call)
  return { single: await time(1000, call), ten: await time(200, () => Promise.all(Array.from({ length: 10 }, call))) }
}

/** Waits until a page has received all changes of a setting. Returns the time of the last one, in ms since 1970. */
async function waitForChanges(count: number) {
  const settings = await (window as any).serviceChannels.open('BaseService').call('getSettings')
  // The window keeps a reference to the settings, as the page would otherwise release them and get no more changes.
  Object.assign(window, { settings })
  return new Promise<number>((resolve) => {
    settings.subscribe('maxSocketsSet', (value: number) => {
      if (value === count) resolve(Date.now())
    })
  })
}

async function makeChanges(count: number) {
  const settings = await (window as any).serviceChannels.open('BaseService').call('getSettings')
  // Gives the other windows time to subscribe to the settings.
  await new Promise((resolve) => setTimeout(resolve, 500))
  const begin = Date.now()
  for (let value = 1; value <= count; value++) settings.maxSocketsSet(value)
  return begin
}
