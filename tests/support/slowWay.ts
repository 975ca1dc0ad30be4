import { createSocket } from 'node:dgram'
import { once } from 'node:events'
import { readToken, writeToken } from '#runtime/peers/links/tokens'

/** What a router keeps while its line is busy, in bytes. More is lost. */
const QUEUE_SIZE = 128 * 1024

/** A way between two players that carries so many bytes in a millisecond, each way. */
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
        // Whoever gets it takes it for a message of the other end.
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
    /** Changes the token of one player, or of the other, so that it knows of this way alone. */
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
