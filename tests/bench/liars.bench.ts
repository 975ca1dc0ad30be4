import { execFileSync, fork } from 'node:child_process'
import { once } from 'node:events'
import { createServer, connect } from 'node:net'
import { randomBytes } from 'node:crypto'
import { mkdir, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { connectFriends, shareGame, waitForConnection } from '../driver/friends.ts'
import { Home } from '../driver/Home.ts'
import { Launcher } from '../driver/Launcher.ts'
import { startGroupService } from '../world/groupService.ts'
import type { Measurement } from './Benchmark.ts'
import { LIES, type Order } from './liar.ts'
import { readMemory } from './readMemory.ts'
import { readLongestStall, WATCH_STALLS } from './stalls.ts'
import { withHome } from './withHome.ts'

/** Duration of all attacks together, in minutes. */
const MINUTES = Number(process.env.MINUTES ?? 2)
const MOST_MEMORY = 150
const MOST_WAIT = 200
const GROUP = 'evening'

/** Measures how much two friends who play together are affected by a third player who attacks both. */
export default () =>
  withHome(async (home, display): Promise<Measurement[]> => {
    const otherHome = await Home.create()
    await otherHome.skipSetup({})
    const service = await startGroupService()
    const env = { ...WATCH_STALLS, PEER_GROUP_SERVICE: service.address }
    const launchers = [await Launcher.start({ home, display, env }), await Launcher.start({ home: otherHome, display, env })]
    const [alice, bob] = launchers as [Launcher, Launcher]
    const world = createServer((socket) => socket.on('error', () => {}).pipe(socket)).listen(0, '127.0.0.1')
    try {
      await connectFriends(alice, bob)
      const game = await alice.call('InstanceService', 'createInstance', { name: 'Shared', runtime: { minecraft: '1.20.1' } })
      await mkdir(join(game, 'mods'))
      await writeFile(join(game, 'mods/large.jar'), randomBytes(100_000_000))
      await writeFile(join(game, 'options.txt'), 'a')
      await shareGame(alice, game)
      await shareGame(bob, await bob.call('InstanceService', 'createInstance', { name: 'Other', runtime: { minecraft: '1.20.1' } }))
      for (const launcher of launchers) await launcher.call('PeerServiceKey', 'joinGroup', GROUP)
      const processes = launchers.map(findPeerProcess)
      const openPorts = new Set(listPorts(processes[1]!))
      await alice.call('PeerServiceKey', 'exposePort', (world.address() as { port: number }).port, 1)
      await sleep(5000)
      const port = listPorts(processes[1]!).find((each) => !openPorts.has(each))!
      const player = play(port)

      const worst = { memory: 0, answer: 0, stall: 0, play: 0 }
      for (const lie of ['says nothing', ...LIES]) {
        await Promise.all(launchers.map(readLongestStall))
        const end = Date.now() + (MINUTES * 60_000) / LIES.length
        player.longest = 0
        const now = { memory: 0, answer: 0, stall: 0, play: 0 }
        const liars = lie === 'says nothing' ? [] : launchers.map((launcher) => meetLiar(launcher, lie, `${service.address}/${GROUP}`, end))
        while (Date.now() < end) {
          now.answer = Math.max(now.answer, ...(await Promise.all(launchers.map(measureAnswer))))
          now.memory = Math.max(now.memory, ...(await Promise.all(processes.map(readMemory))))
        }
        await Promise.all(liars)
        now.stall = Math.max(...(await Promise.all(launchers.map(readLongestStall))))
        now.play = player.longest
        console.log(
          `    ${lie}: ${Object.entries(now)
            .map(([name, value]) => `${name} ${Math.round(value)}`)
            .join(', ')}`,
        )
        if (liars.length) for (const name of Object.keys(worst) as (keyof typeof worst)[]) worst[name] = Math.max(worst[name], now[name])
      }
      const stillPlays = player.isPlaying()
      player.end()
      return [
        judge('the most that a process with connections holds', worst.memory, 'MB', MOST_MEMORY),
        judge('the longest time for which a main process stood still', worst.stall, 'ms', MOST_WAIT),
        judge('the longest wait of a page for an answer', worst.answer, 'ms', MOST_WAIT),
        {
          what: "the friend in the other one's world",
          ours: stillPlays ? `plays on, and waited ${Math.round(worst.play)} ms at most` : 'is thrown out',
          goal: 'plays on',
          isMet: stillPlays,
        },
      ]
    } finally {
      await Promise.all(launchers.map((launcher) => launcher.kill()))
      world.close()
      service.close()
      await otherHome.remove()
    }
  })

const judge = (what: string, value: number, unit: string, most: number): Measurement => ({
  what,
  ours: `${Math.round(value)} ${unit}`,
  goal: `at most ${most} ${unit}`,
  isMet: value <= most,
})

/** Attacks a launcher until the time is over. Reconnects whenever the launcher closes the connection. */
async function meetLiar(launcher: Launcher, lie: string, group: string, end: number) {
  while (Date.now() < end) {
    const id = await launcher.call('PeerServiceKey', 'initiate')
    const { localDescriptionSDP: token } = await waitForConnection(
      launcher,
      (connection) => connection.id === id && connection.iceGatheringState === 'complete',
    )
    const liar = fork('scripts/run.mjs', ['tests/bench/liar.ts'], { serialization: 'advanced', stdio: 'ignore' })
    await once(liar, 'message')
    const answered = once(liar, 'message')
    liar.send({ lie, token, group } satisfies Order)
    const answer = await Promise.race([answered, sleep(Math.max(0, end - Date.now()))])
    if (answer) await launcher.call('PeerServiceKey', 'setRemoteDescription', { type: 'answer', description: answer[0] }).catch(() => {})
    while (Date.now() < end) {
      await sleep(500)
      const { connections } = await launcher.call('PeerServiceKey', 'getPeerState')
      const connection = connections.find((each: { id: string }) => each.id === id)
      if (answer && (!connection || connection.connectionState === 'closed')) break
    }
    liar.kill('SIGKILL')
    await launcher.call('PeerServiceKey', 'drop', id)
  }
}

const findPeerProcess = ({ pid }: Launcher) => Number(execFileSync('pgrep', ['-P', `${pid}`, '-f', 'peerProcess']))

const listPorts = (pid: number) =>
  execFileSync('ss', ['-tlnpH'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(`pid=${pid},`))
    .map((line) => Number(/:(\d+)\s/.exec(line)![1]))

/** Sends a byte through a forwarded port every 50 ms, and measures the longest wait for the echo. */
function play(port: number) {
  const socket = connect(port, '127.0.0.1').setNoDelay()
  const player = { longest: 0, isPlaying: () => !socket.destroyed && performance.now() - heard < 5000, end: () => (clearInterval(timer), socket.destroy()) }
  let heard = performance.now()
  socket.on('error', () => {})
  socket.on('data', () => {
    player.longest = Math.max(player.longest, performance.now() - heard - 50)
    heard = performance.now()
  })
  const timer = setInterval(() => socket.write('x'), 50)
  return player
}

/** Longest response time of the main process, in ms. Measured in the page, as the test's connection is slower. */
async function measureAnswer(launcher: Launcher): Promise<number> {
  const page = await launcher.page()
  return page.evaluate(async () => {
    const channel = (window as any).serviceChannels.open('BaseService')
    let longest = 0
    for (let count = 0; count < 20; count++) {
      const begin = performance.now()
      await channel.call('getSessionId')
      longest = Math.max(longest, performance.now() - begin)
      await new Promise((resolve) => setTimeout(resolve, 50))
    }
    return longest
  })
}
