import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { readToken, writeToken } from '#runtime/peers/links/tokens'

/** Size of the simulated router's queue, in bytes. Packets beyond it are dropped. */
const QUEUE_SIZE = 128 * 1024

/** Simulates a slow connection between two players. `speed` is in bytes per millisecond, for each direction. */
export async function createSlowWay(speed: number) {
  const ends = [createSocket('udp4'), createSocket('udp4')]
  let isClosed = false
  const players: { address: string; port: number }[] = []
  for (const [index, end] of ends.entries()) {
    await once(end.bind(0), 'listening')
    const queue: { message: Buffer; leavesAt: number }[] = []
    let freeAt = 0
    const pass = () => {
      if (isClosed) return
      const now = performance.now()
      while (queue.length && queue[0]!.leavesAt <= now) {
        const { address, port } = players[index]!
        // The packet leaves from the other socket, as the receiver knows only that address.
        ends[1 - index]!.send(queue.shift()!.message, port, address)
      }
      if (queue.length) setTimeout(pass, queue[0]!.leavesAt - now)
    }
    end.on('message', (message) => {
      const now = performance.now()
      freeAt = Math.max(freeAt, now)
      if (!players[index] || (freeAt - now) * speed > QUEUE_SIZE) return
      freeAt += message.length / speed
      if (queue.push({ message, leavesAt: freeAt }) === 1) setTimeout(pass, freeAt - now)
    })
  }
  return {
    /**
     * Leads a player's connection through the slow one, by replacing the addresses in the player's token. `index` is 0 for one
     * player and 1 for the other.
     */
    lead(token: string, index: 0 | 1) {
      const { description, ...rest } = readToken(token)
      const [line, address, port] = /^a=candidate:\S+ 1 UDP \d+ ([\d.]+) (\d+) typ host.*\r\n/im.exec(description)!
      players[index] = { address: address!, port: Number(port) }
      const candidate = line.replace(port!, `${ends[index]!.address().port}`)
      return writeToken({ ...rest, description: description.replace(/^a=candidate:.*\r\n/gm, '').replace(/a=end-of-candidates|$/, (end) => candidate + end) })
    },
    close() {
      isClosed = true
      ends.forEach((end) => end.close())
    },
  }
}
