/*
 * Measures starts, the lists of worlds and mods, and the log window under load, and sets each
 * result beside a smaller case, a plain tool or a fixed limit. Each measurement gets a home and a
 * display from `withHome`, starts its own launchers there and turns its times into rows of the
 * report. They run one after another, so that they don't slow each other down. Test data are
 * created before the clock starts.
 */
import { execFile } from 'node:child_process'
import { cp, readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import type { Page } from 'puppeteer-core'
import { Launcher } from '../driver/Launcher.ts'
import { createScriptedGame } from '../driver/scriptedGame.ts'
import { MARKET_KEYS, serveMarkets } from '../world/markets/serveMarkets.ts'
import { World } from '../world/World.ts'
import { compare, type Measurement, median } from './Benchmark.ts'
import { getFirstPageTimes } from './firstPage.ts'
import { createMods, forgetMods, newMods } from './manyMods.ts'
import { withHome } from './withHome.ts'

const run = promisify(execFile)

const ROUNDS = 5
const FEW = 5
const INSTANCES = 200
const WORLDS = 300
const MODS = 300
/** Time for which the game prints 20,000 lines a second, in seconds. */
const CHATTER = 120

/** Compares the launcher's speed for a user with many instances, worlds and mods with that for a new user. */
export default async (): Promise<Measurement[]> => [await measureStarts(), await measureWorlds(), ...(await measureMods()), ...(await measureLog())]

async function createInstances(launcher: Launcher, count: number) {
  for (let index = 0; index < count; index++) {
    await launcher.call('InstanceService', 'createInstance', { name: `Game ${index}`, runtime: { minecraft: '1.20.1' } })
  }
}

const measureStarts = () =>
  withHome(async (home, display) => {
    // Keys that are whole numbers are listed in ascending order, so the small count comes first.
    // The loop relies on this, as it only ever adds instances to the same home: 5 at first, then
    // 195 more to reach 200.
    const times: Record<number, number[]> = { [FEW]: [], [INSTANCES]: [] }
    let before = 0
    for (const [count, list] of Object.entries(times)) {
      const first = await Launcher.start({ home, display })
      await createInstances(first, Number(count) - before)
      await first.quit()
      before = Number(count)
      for (let round = 0; round < ROUNDS + 2; round++) {
        // This is subtracted from a time that the page reports. `performance.now()` would not do,
        // as it counts from a different zero in each process.
        const begin = Date.now()
        const launcher = await Launcher.start({ home, display })
        // Gives the page time to show its instances before it is asked. The wait is not part of
        // the result, which uses the moment that the page recorded.
        await sleep(2000)
        const { instance } = await (await launcher.page()).evaluate(getFirstPageTimes)
        await launcher.quit()
        // The first two starts create the browser's profile and its cache of compiled scripts.
        if (round >= 2) list.push(instance - begin)
      }
    }
    const [few, many] = Object.values(times).map((list) => Math.round(median(list)))
    return {
      what: `start with ${INSTANCES} instances`,
      ours: `${many} ms`,
      beside: `${few} ms with ${FEW}`,
      goal: 'at most 200 ms more',
      isMet: many - few <= 200,
    }
  })

const measureWorlds = () =>
  withHome(async (home, display) => {
    const launcher = await Launcher.start({ home, display })
    const times: number[] = []
    // Each count gets an instance of its own, so the 300 worlds don't include the 5 from before.
    for (const count of [FEW, WORLDS]) {
      const path = await launcher.call('InstanceService', 'createInstance', { name: `${count} worlds` })
      await createWorlds(path, count)
      const begin = performance.now()
      await (
        await launcher.page()
      ).evaluate(
        async (instance, count) => {
          // This function runs in the page and can't see the variables around it, so path and
          // count are passed as arguments. It looks at the watched state every 10 ms, which limits
          // how exact the result is.
          const state = await (window as any).serviceChannels.open('InstanceSavesService').call('watch', instance)
          Object.assign(window, { state })
          while (state.saves.length < count) await new Promise((resolve) => setTimeout(resolve, 10))
        },
        path,
        count,
      )
      times.push(Math.round(performance.now() - begin))
    }
    await launcher.quit()
    const [few, many] = times
    return { what: `until ${WORLDS} worlds are listed`, ours: `${many} ms`, beside: `${few} ms for ${FEW}`, goal: 'at most 2000 ms', isMet: many <= 2000 }
  })

async function createWorlds(instance: string, count: number) {
  const saves = join(instance, 'saves')
  await run('unzip', ['-q', join(import.meta.dirname, '../../runtime/formats/testData/worlds.zip'), 'Java/*', '-d', saves])
  // Starts at 1, as the unpacked world "Java" is the first one: for 300 worlds, 299 copies are
  // made.
  for (let index = 1; index < count; index++) await cp(join(saves, 'Java'), join(saves, `World ${index}`), { recursive: true })
}

/**
 * Measures how soon the mods of a game appear, with and without a key for CurseForge, for which the launcher computes each mod's
 * fingerprint.
 */
const measureMods = () =>
  withHome(async (home, display) => {
    const world = await World.start()
    serveMarkets(world)
    await home.configure({ locale: 'en', httpProxy: world.proxy, httpProxyEnabled: true })
    const times: Record<'withKey' | 'without' | 'asked' | 'digests', number[]> = { withKey: [], without: [], asked: [], digests: [] }
    try {
      let launcher = await Launcher.start({ home, display, world })
      const path: string = await launcher.call('InstanceService', 'createInstance', { name: 'Mods', runtime: { minecraft: '1.20.1', fabricLoader: '0.15.0' } })
      await createMods(join(path, 'mods'), newMods, MODS)
      await launcher.quit()
      const jars = (await readdir(join(path, 'mods'))).map((name) => join(path, 'mods', name))
      for (let round = 0; round < 3; round++) {
        // Both cases take turns within each round, so that a machine that becomes slower or faster
        // affects them alike.
        for (const [name, env] of [
          ['without', {}],
          ['withKey', MARKET_KEYS],
        ] as const) {
          // Has to come before each start, while no launcher is running, so that the mods count as
          // new each time.
          await forgetMods(home)
          launcher = await Launcher.start({ home, display, world, env })
          times[name].push(await openMods(await launcher.page()))
          if (name === 'withKey') {
            // Timed apart from the listing, which is complete by now.
            const begin = performance.now()
            await launcher.call('InstanceModsService', 'refreshMetadata', path)
            times.asked.push(performance.now() - begin)
          }
          await launcher.quit()
        }
        const begin = performance.now()
        // The yardstick for the lookup: one process that reads every jar once and computes a
        // digest.
        await run('sha512sum', jars, { maxBuffer: Infinity })
        times.digests.push(performance.now() - begin)
      }
    } finally {
      await world.close()
    }
    return [
      compare(`${MODS} new mods listed with a key for CurseForge`, times.withKey, 'none', times.without, 1.1),
      compare(`${MODS} mods looked up at both markets`, times.asked, 'sha512sum', times.digests, 2),
    ]
  })

async function openMods(page: Page): Promise<number> {
  await page.locator('nav [aria-label="Mods"]').click()
  // The clock starts after the click in the navigation, so it covers the link to the mods and the
  // wait until the page shows the full number of them.
  const begin = performance.now()
  await page.locator('a[href*="/mods"]').click()
  await page.locator(`::-p-text(${MODS} mods installed)`).wait()
  return performance.now() - begin
}

const measureLog = () =>
  withHome(async (home, display) => {
    const launcher = await Launcher.start({ home, display })
    await launcher.page()
    // Prints 2,000 lines ten times a second, in 1,200 rounds for 120 s. The time that `seq` takes
    // comes on top of each pause, so the rate is slightly lower. The long sleep at the end keeps
    // the process alive while the last values are read.
    const script = `i=0; while [ $i -lt ${CHATTER * 10} ]; do seq -f "[12:00:00] [main/INFO]: Line $i %g" 2000; sleep 0.1; i=$((i+1)); done; sleep 600`
    const { request, goOn } = await createScriptedGame(home, script)
    await launcher.call('LaunchService', 'launch', { ...request, showLog: true })
    const page = await launcher.page(/logger\.html/)
    await goOn()
    const freezes: number[] = []
    const memory: number[] = []
    // Each half lasts 60 s. Memory is read after both, as a log that keeps every line would grow
    // in the second half: with 100 MB after the first, up to 120 MB are accepted.
    for (const _half of [1, 2]) {
      freezes.push(await page.evaluate(measureFreezes, (CHATTER * 1000) / 2))
      // Force garbage collection, as the browser would otherwise delay it.
      await (await page.createCDPSession()).send('HeapProfiler.collectGarbage')
      memory.push((await page.metrics()).JSHeapUsedSize! / 1024 / 1024)
    }
    await launcher.quit()
    const longest = Math.round(Math.max(...freezes))
    const [half, all] = memory.map(Math.round)
    return [
      { what: 'longest freeze of the log at 20,000 lines a second', ours: `${longest} ms`, goal: '100 ms', isMet: longest <= 100 },
      {
        what: `memory of the log after ${CHATTER} s`,
        ours: `${all} MB`,
        beside: `${half} MB after half of them`,
        goal: 'at most 20 % more',
        isMet: all <= half * 1.2,
      },
    ]
  })

/** Runs in the page. Returns the longest time between two frames, in ms, for which the window was frozen. */
async function measureFreezes(duration: number) {
  const end = performance.now() + duration
  let last = performance.now()
  let longest = 0
  // Checks the last frame, not the current time, so a freeze that begins before the end is still
  // counted in full.
  while (last < end) {
    // The promise's `resolve` is itself the callback and receives the frame's timestamp, on the
    // same clock as `performance.now()`. Frames at 100, 116 and 366 ms give 250.
    const now = await new Promise<number>(requestAnimationFrame)
    longest = Math.max(longest, now - last)
    last = now
  }
  return longest
}
