import { fork, type ChildProcess } from 'node:child_process'
import { randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { connectFriends, readSharedManifest, shareGame, waitForConnection } from '../driver/friends.ts'
import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { World } from '../world/World.ts'
import { compare, median, type Measurement } from './Benchmark.ts'
import { measureCurl } from './manyFiles.ts'
import { readLongestStall, WATCH_STALLS } from './stalls.ts'
import { withHome } from './withHome.ts'

const ROUNDS = 4
const MB = 1024 * 1024
const SIZE = 300 * MB
/** Files of the shared game: large and small mods, and thousands of settings. Sizes are in bytes. */
const FILES: [folder: string, count: number, size: number][] = [
  ['mods', 4, 40 * MB],
  ['mods', 50, 2.6 * MB],
  ['config', 1000, 10 * 1024],
]
const MOST_STALL = 50

/** Compares the installation of a friend's shared game with the speed of the connection itself. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const otherHome = await Home.create()
    await otherHome.skipSetup({})
    const world = await World.start()
    const alice = await Launcher.start({ home, display, env: WATCH_STALLS })
    const bob = await Launcher.start({ home: otherHome, display, env: WATCH_STALLS })
    const channel = await openChannel()
    const times = { install: [] as number[], channel: [] as number[], curl: [] as number[] }
    const stalls: number[] = []
    try {
      await connectFriends(alice, bob)
      for (let round = 0; round < ROUNDS; round++) {
        // Each round shares new content, as files that are already on the disk are not transferred again.
        const path = await createGame(alice, `Round ${round}`)
        await shareGame(alice, path)
        const { files } = await readSharedManifest(bob, await waitForConnection(bob, ({ sharing }) => sharing?.name === `Round ${round}`))
        const target = await bob.call('InstanceService', 'createInstance', { name: `Round ${round}`, runtime: { minecraft: '1.20.1' } })
        await Promise.all([alice, bob].map(readLongestStall))
        times.install.push(await measure(() => bob.call('InstanceInstallService', 'installInstanceFiles', { kind: 'friend', path: target, files })))
        stalls.push(...(await Promise.all([alice, bob].map(readLongestStall))))
        times.channel.push(await measure(() => channel.pass(SIZE)))
        times.curl.push(await measureCurl(world, home.folder, [world.offer('https://files.example/large', randomBytes(SIZE))]))
        for (const [launcher, instance] of [
          [alice, path],
          [bob, target],
        ] as const)
          await launcher.call('InstanceService', 'deleteInstance', instance)
      }
    } finally {
      channel.close()
      await Promise.all([alice.kill(), bob.kill()])
      await otherHome.remove()
      await world.close()
    }
    const stall = Math.max(...stalls)
    return [
      compare(`a game of 300 MB from a friend (curl: ${Math.round(median(times.curl))} ms)`, times.install, 'a bare channel', times.channel, 1.5),
      {
        what: 'the longest time for which a main process stood still meanwhile',
        ours: `${stall} ms`,
        goal: `under ${MOST_STALL} ms`,
        isMet: stall < MOST_STALL,
      },
    ]
  })

async function createGame(launcher: Launcher, name: string): Promise<string> {
  const path: string = await launcher.call('InstanceService', 'createInstance', { name, runtime: { minecraft: '1.20.1' } })
  for (const [folder, count, size] of FILES) {
    await mkdir(join(path, folder), { recursive: true })
    for (let index = 0; index < count; index++) await writeFile(join(path, folder, `${size}-${index}.jar`), randomBytes(size))
  }
  return path
}

/** Connects two processes that use only the WebRTC library. */
async function openChannel() {
  const ends = [0, 1].map(() => fork('scripts/run.mjs', ['tests/bench/bareChannel.ts'], { serialization: 'advanced' }))
  const [first, second] = ends as [ChildProcess, ChildProcess]
  const hear = async (end: ChildProcess) => (await once(end, 'message'))[0]
  await Promise.all(ends.map(hear))
  first.send('begin')
  second.send(await hear(first))
  const open = once(second, 'message')
  first.send((await open)[0])
  await hear(first)
  return {
    async pass(size: number) {
      first.send(size)
      while ((await hear(second)) !== 'received');
    },
    close: () => ends.forEach((end) => end.kill()),
  }
}

async function measure(work: () => Promise<unknown>): Promise<number> {
  const begin = performance.now()
  await work()
  return performance.now() - begin
}
