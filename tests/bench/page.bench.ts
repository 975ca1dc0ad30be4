import { readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { gzipSync } from 'node:zlib'
import type { Page } from 'puppeteer-core'
import { Launcher } from '../driver/Launcher.ts'
import { type Measurement, median } from './Benchmark.ts'
import { getFirstPageTimes } from './firstPage.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 5
const FILES = join(import.meta.dirname, '../../dist/renderer/assets')

/** Measures how soon the first page can be used after the window has opened, and the size of its scripts. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const times: number[] = []
    let size = 0
    // The first start is not counted, as it creates the browser's profile and the first instance.
    for (let round = 0; round <= ROUNDS; round++) {
      const launcher = await Launcher.start({ home, display })
      const page = await launcher.page()
      const { window, instance } = await page.evaluate(getFirstPageTimes)
      times.push(instance - window)
      size = await measureScripts(page)
      await launcher.quit()
    }
    const time = Math.round(median(times.slice(1)))
    return [
      { what: 'the first page, after its window has come up', ours: `${time} ms`, goal: '300 ms', isMet: time <= 300 },
      { what: 'scripts of the first page, compressed', ours: `${Math.round(size / 1000)} kB`, goal: 'below 500 kB', isMet: size < 500_000 },
    ]
  })

/** Returns the compressed size of all scripts that the launcher's page has loaded, in bytes. */
async function measureScripts(page: Page): Promise<number> {
  const addresses = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const names = new Set(addresses.filter((address) => address.endsWith('.js')).map((address) => basename(address)))
  const sizes = await Promise.all([...names].map(async (name) => gzipSync(await readFile(join(FILES, name))).length))
  return sizes.reduce((sum, size) => sum + size, 0)
}
