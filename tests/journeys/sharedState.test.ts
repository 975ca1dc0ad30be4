/*
 * Lets two windows of one launcher change the same settings at the same time, and checks that both
 * end up with equal copies. The helpers run inside the pages and do not wait for single changes,
 * so those of both windows can overlap. Afterwards, a reloaded window and the settings file are
 * compared with the same copy.
 */
import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import type { Settings } from '#shared/state/Settings'
import { journey } from '../driver/journey.ts'

/** Changes random settings as fast as the page can, without waiting for the main process. */
const changeSettings = (page: Page, seed: number) =>
  page.evaluate(async (start) => {
    let last = start
    // The seed fixes the sequence of changes for each window; it must not be 0, which would yield
    // nothing but zeros. Seed 1 gives 48271, so `value` is 271, and then 182605794, which picks
    // entry 4 of the five changes and sets the developer mode to false.
    const random = (limit: number) => (last = (last * 48271) % 2147483647) % limit
    const settings = await (window as any).serviceChannels.open('BaseService').call('getSettings')
    for (let change = 0; change < 1000; change++) {
      const value = random(1000)
      const changes = [
        () => settings.maxSocketsSet(value),
        () => settings.httpProxySet(`http://127.0.0.1:${value + 1}`),
        () => settings.apiSetsSet([{ name: `mirror ${value}`, url: 'http://127.0.0.1/' }]),
        () => settings.globalInstanceSetting({ globalMinMemory: value, globalVmOptions: [`-D${value}`] }),
        () => settings.developerModeSet(value % 2 === 0),
      ]
      changes[random(changes.length)]!()
      // Pauses at about one change in 50, so that the page can handle messages from the main
      // process in between.
      if (value % 50 === 0) await new Promise((resolve) => setTimeout(resolve))
    }
  }, seed)

/** Returns the window's copy of the settings: a state that the window already has is not sent again. */
const readSettings = (page: Page): Promise<Settings> =>
  page.evaluate(async () => ({ ...(await (window as any).serviceChannels.open('BaseService').call('getSettings')) }))

journey('two windows that change the same settings at once end up with the same copy as the main process', async ({ home, start }) => {
  await home.skipSetup({ locale: 'en' })
  const launcher = await start()
  const main = await launcher.page()
  await main.evaluate(() => window.open('/index.html?second', 'app'))
  const second = await launcher.page(/\?second/)
  await second.waitForFunction(() => 'serviceChannels' in window)

  await Promise.all([changeSettings(main, 1), changeSettings(second, 2)])
  await expect.poll(async () => JSON.stringify(await readSettings(main)) === JSON.stringify(await readSettings(second))).toBe(true)
  const copy = await readSettings(main)

  // A reloaded page gets a new copy from the main process.
  await second.reload()
  expect(await readSettings(second)).toEqual(copy)
  await launcher.quit()
  const { maxSockets, httpProxy, apiSets, globalMinMemory } = copy
  expect(await home.readJson('setting.json')).toMatchObject({ maxSockets, httpProxy, apiSets, globalMinMemory })
})
