import { execFile } from 'node:child_process'
import { mkdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { Launcher } from '../driver/Launcher.ts'
import { serveMinecraft } from '../world/minecraft.ts'
import { World } from '../world/World.ts'
import { type Measurement, median } from './Benchmark.ts'
import { offerMany } from './manyFiles.ts'
import { withHome } from './withHome.ts'

const run = promisify(execFile)
const ROUNDS = 11
const ID = 'large'
const MOST_MORE = 150

/** Measures the time that a launch adds to the start of Java, with as many libraries as the current game. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const world = await World.start()
    await home.skipSetup({ httpProxy: world.proxy, httpProxyEnabled: true, apiSetsPreference: 'mojang' })
    const installer = await Launcher.start({ home, display, world })
    await installer.call('InstallService', 'installMinecraft', (await serveMinecraft(world)).versions[0])
    await installer.call('InstallService', 'installMinecraft', { id: ID, url: offerVersion(world) })
    await installer.call('InstallService', 'installDependencies', ID)
    await installer.quit()

    // A restarted launcher has empty caches, like one that a user opens to play.
    const launcher = await Launcher.start({ home, display, world })
    const { stdout } = await run('which', ['java'])
    const gameDirectory = home.path('instance')
    await mkdir(gameDirectory)
    const request = { version: ID, gameDirectory, java: stdout.trim(), mcOptions: ['--act', 'touch:started'] }
    const [program, ...args] = await launcher.call('LaunchService', 'generateArguments', request)

    const started = join(gameDirectory, 'started')
    /**
     * Measures the time from a launch until the game has started, in ms.
     * @param launch returns the time at which the launch began
     */
    const measure = async (launch: () => Promise<number>) => {
      const begin = await launch()
      const end = await timeOf(started)
      await rm(started)
      return end - begin
    }
    const launchByPage = async () => {
      const begin = Date.now()
      await launcher.call('LaunchService', 'launch', request)
      return begin
    }
    // The shell prints the time, as starting a program from a process as large as this one takes much longer.
    const launchByHand = async () => {
      const { stdout } = await run('sh', ['-c', 'date +%s%3N; exec "$@"', 'sh', program, ...args], { cwd: gameDirectory })
      return Number.parseInt(stdout)
    }
    const ours: number[] = []
    const byHand: number[] = []
    // The launcher and the shell take turns, so that other load affects both. The first launch also unpacks native libraries, and
    // is not counted.
    for (let round = 0; round <= ROUNDS; round++) {
      ours.push(await measure(launchByPage))
      byHand.push(await measure(launchByHand))
    }
    await launcher.kill()
    await world.close()
    const [time, timeByHand] = [ours, byHand].map((times) => Math.round(median(times.slice(1))))
    const more = time - timeByHand
    return [
      {
        what: "from the launch call to the game's first lines",
        ours: `${time} ms`,
        beside: `${timeByHand} ms for the same command line by hand (${more} ms more)`,
        goal: `at most ${MOST_MORE} ms more`,
        isMet: more <= MOST_MORE,
      },
    ]
  })

/** Serves a version with 72 MB of libraries in addition to the game's own. */
function offerVersion(world: World): string {
  const files = offerMany(
    world,
    60,
    [
      [0, 500],
      [0.5, 400_000],
      [1, 6_000_000],
    ],
    (sha1) => `https://libraries.minecraft.net/${sha1}`,
  )
  const libraries = files.map((file) => ({ name: `bench:${file.sha1}:1`, downloads: { artifact: { ...file, path: file.sha1 } } }))
  const version = { id: ID, inheritsFrom: '1.20.1', mainClass: 'net.minecraft.client.main.Main', libraries }
  return world.offer('https://piston-meta.mojang.com/large', JSON.stringify(version)).url
}

/** Returns the time at which the file was written, in ms since 1970. */
async function timeOf(file: string): Promise<number> {
  for (;;) {
    const stats = await stat(file).catch(() => undefined)
    if (stats) return stats.mtimeMs
    await sleep(5)
  }
}
