/*
 * Fills two games with 300 mods each, and times how long the launcher takes until its database
 * contains them. Each round deletes the database once, reads the first and then the second game in
 * separate runs of the launcher, and then opens the first again, whose mods are known by now.
 * Shell tools that read the same files give the times for comparison. A last run measures clicks,
 * and then the memory with the mods loaded.
 */
import { execFile } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { DatabaseSync } from '@photostructure/sqlite'
import type { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { compare, type Measurement, median } from './Benchmark.ts'
import { createMods, forgetMods, newMods, oldForgeMods } from './manyMods.ts'
import { readMemory } from './readMemory.ts'
import { withHome } from './withHome.ts'

const run = promisify(execFile)

const COUNT = 300
const ROUNDS = 3

/** Measures how long the launcher needs to read 300 mods, and whether its windows stay responsive meanwhile. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    // The pause after the first text gives the launcher time to finish the work of its start,
    // which would otherwise add to the measured times.
    const start = async () => {
      const launcher = await Launcher.start({ home, display })
      await launcher.see('Minecraft')
      await sleep(2000)
      return launcher
    }
    let launcher = await start()
    const runtime = { minecraft: '1.20.1', fabricLoader: '0.15.0' }
    const games: string[] = []
    for (const [name, kind] of [
      ['New', newMods],
      ['Old', oldForgeMods],
    ] as const) {
      const path = await launcher.call('InstanceService', 'createInstance', { name, runtime })
      await createMods(join(path, 'mods'), kind, COUNT)
      games.push(path)
    }
    // The launcher must not be running when the rounds begin, as they delete files of its
    // database.
    await launcher.quit()

    const times = { first: [[], []], list: [[], []], again: [], digests: [], calls: [] } as Record<'first' | 'list', number[][]> &
      Record<'again' | 'digests' | 'calls', number[]>
    for (let round = 0; round < ROUNDS; round++) {
      await forgetMods(home)
      for (const [index, path] of games.entries()) {
        launcher = await start()
        // The calls begin before the indexing and end after it, so they cover all of it.
        const calls = measureCalls(launcher)
        // The database is emptied once per round, not per game. It therefore has to reach 300 rows
        // for the first game, and 600 for the second, which adds its own 300.
        times.first[index].push(await measure(() => indexMods(launcher, home, path, COUNT * (index + 1))))
        times.calls.push(await calls.end())
        await launcher.quit()
        times.list[index].push(
          await measure(() => readWithOtherTools(path, index === 0 ? 'sha1sum "$@"; for jar; do unzip -l "$jar"; done' : 'for jar; do unzip -p "$jar"; done')),
        )
      }
      launcher = await start()
      // This is a new process, but the database still has the mods from this round. The time ends
      // when `watch` answers, without a look at the database.
      times.again.push(await measure(() => watchMods(launcher, games[0])))
      await launcher.quit()
      times.digests.push(await measure(() => readWithOtherTools(games[0], 'sha1sum "$@"')))
    }

    launcher = await start()
    const shown = await measureClicks(launcher)
    const memory = await readMemory(launcher.pid)
    await launcher.quit()
    const longestCall = Math.round(Math.max(...times.calls))
    return [
      compare(`${COUNT} new mods, until the last is stored`, times.first[0], 'sha1sum and unzip -l', times.list[0], 1),
      compare(`${COUNT} old mods for Forge, every class read`, times.first[1], 'unzip -p', times.list[1], 1),
      compare(`${COUNT} known mods, in a new run`, times.again, 'sha1sum', times.digests, 0.25),
      { what: 'from the click on "Mods" to the rows', ours: `${Math.round(shown)} ms`, goal: '200 ms', isMet: shown <= 200 },
      { what: 'longest call of a page meanwhile', ours: `${longestCall} ms`, goal: '50 ms', isMet: longestCall <= 50 },
      { what: 'memory of the main process with them', ours: `${Math.round(memory)} MB`, goal: 'below 130 MB', isMet: memory < 130 },
    ]
  })

async function measure(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now()
  await work()
  return performance.now() - begin
}

const watchMods = async (launcher: Launcher, path: string) =>
  (await launcher.page()).evaluate(async (instance) => {
    // This function runs in the page and cannot see variables of the benchmark, so the path comes
    // in as an argument.
    const state = await (window as any).serviceChannels.open('InstanceModsService').call('watch', instance)
    // The window keeps a reference to the list of mods, as the launcher stops watching the folder when the page releases it.
    Object.assign(window, { state })
    return state.files.length
  }, path)

/** Waits until the database contains the given number of mods. */
async function indexMods(launcher: Launcher, home: Home, path: string, count: number) {
  await watchMods(launcher, path)
  // `forgetMods` has deleted this file, and a read-only connection cannot create it. It is
  // therefore opened only after the launcher has answered.
  const database = new DatabaseSync(join(home.data, 'resources.sqlite'), { readOnly: true })
  const statement = database.prepare('select count(*) as count from resources')
  while (statement.get().count < count) await sleep(10)
  database.close()
}

async function readWithOtherTools(path: string, script: string) {
  const folder = join(path, 'mods')
  // The second `sh` becomes `$0`, so that the paths start at `$1` and both `"$@"` and `for jar` go
  // through all of them. Discarding the output also keeps it out of the limited buffer of
  // `execFile`.
  await run('sh', ['-c', `{ ${script}; } > /dev/null`, 'sh', ...(await readdir(folder)).map((name) => join(folder, name))])
}

/** Calls the main process repeatedly, to see whether it is blocked. `end` returns the longest response time, in ms. */
function measureCalls(launcher: Launcher) {
  // `end` sets this flag, and the loop below sees it after its current call and pause. A call that
  // is blocked at that moment thus still counts.
  let isOver = false
  const longest = (async () => {
    let longest = 0
    const page = await launcher.page()
    while (!isOver) {
      longest = Math.max(
        longest,
        await page.evaluate(async () => {
          // The page itself takes the time, so the messages between Puppeteer and the browser are
          // not included.
          const begin = performance.now()
          await (window as any).serviceChannels.open('BaseService').call('getEnvironment')
          return performance.now() - begin
        }),
      )
      await sleep(10)
    }
    return longest
  })()
  return {
    end() {
      isOver = true
      return longest
    },
  }
}

/** Opens the mods of a game several times. Returns the median duration, in ms. */
async function measureClicks(launcher: Launcher): Promise<number> {
  const page = await launcher.page()
  await page.click('nav [aria-label="New"]')
  await launcher.see(`${COUNT} mods installed`)
  const times: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // Puppeteer cannot use the link's `href` here, as it is removed while the pointer is on the link.
    await page.locator('nav ::-p-text(Saves)').click()
    // Rows that are still visible from the previous page would end the next measurement at once.
    await page.waitForFunction(() => !document.querySelector('#left-pane [role=listitem][aria-label]'))
    times.push(
      await page.evaluate(async () => {
        // The click and the wait happen within the page, which looks for the first row once per
        // frame. The result is therefore exact to about one frame, without delays from Puppeteer.
        const begin = performance.now()
        document.querySelector<HTMLElement>('nav a[href*="/mods"]')!.click()
        while (!document.querySelector('#left-pane [role=listitem][aria-label]')) await new Promise(requestAnimationFrame)
        return performance.now() - begin
      }),
    )
  }
  return median(times)
}
