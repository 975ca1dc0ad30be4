import type { Page } from 'puppeteer-core'
import type { Measurement } from './Benchmark.ts'

/** Scrolls through a list, and measures the longest frame. */
export async function measureScrolling(page: Page, list: string, what: string): Promise<Measurement> {
  const frames = await page.$eval(list, scrollThrough)
  const longest = Math.round(Math.max(...frames))
  return { what: `the longest frame while ${what} scroll by`, ours: `${longest} ms`, goal: '50 ms', isMet: longest <= 50 }
}

/** Runs in the page. Returns the duration of each frame, in ms. */
async function scrollThrough(scroller: Element) {
  const frame = () => new Promise<number>(requestAnimationFrame)
  const times: number[] = []
  let last = await frame()
  for (let step = 0; step <= 300; step++) {
    scroller.scrollTop = (scroller.scrollHeight * step) / 300
    const now = await frame()
    times.push(now - last)
    last = now
  }
  return times
}
