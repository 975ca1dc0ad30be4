import { once } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'
import type { AddressInfo } from 'node:net'
import { isSystemError } from '../../files/presence.ts'
import { SERVER_PORT } from '#shared/servers/serverPort'
import type { ExposedPort } from '#shared/state/PeerState'
import { LatestWord } from '../LatestWord.ts'
import { MAX_PORTS } from '../messages.ts'
import { isOwnAddress } from '../nat/ownAddresses.ts'

/** How often a port is told of, as often as the game does. */
const INTERVAL = 1500
/** After this time without a word of it, a game is over. */
const LIFETIME = 6000

interface OpenPort {
  server: Server
  /** The port on this machine; unknown until it is open. */
  local?: number
  /** When it closes unless it is told of again. Forwarded ports stay. */
  end: number
  /** What games show of it; absent for what is no game. */
  text?: string
}

interface FriendPortsListener {
  /** Takes a connection that a program of this machine has opened to a friend's port. */
  connect(port: number, socket: Socket): void
  /** Told every 1.5 seconds of each port that is open. */
  onOpen(localPort: number, text?: string): void
}

/** The ports of one friend's machine, which this machine's programs reach as if they were here. */
export class FriendPorts {
  /** By their numbers on the friend's machine. */
  private readonly ports = new Map<number, OpenPort>()
  private forwarded: ExposedPort[] = []
  private readonly latestForwarded = new LatestWord<[ExposedPort[], string]>((latest) => this.forward(...latest))
  private readonly timer = setInterval(() => this.tell(), INTERVAL)

  constructor(private readonly listener: FriendPortsListener) {}

  /** A world is open over there: told again and again for as long as it is. */
  addGame(port: number, text: string) {
    this.open(port, performance.now() + LIFETIME, text)
  }

  /** @param name what games call those of the ports that lead to one */
  setForwarded(forwarded: ExposedPort[], name: string) {
    this.latestForwarded.hear([forwarded, name])
  }

  closeAll() {
    clearInterval(this.timer)
    this.latestForwarded.end()
    for (const port of [...this.ports.keys()]) this.close(port)
  }

  private forward(forwarded: ExposedPort[], name: string) {
    for (const [port] of this.forwarded) if (!forwarded.some(([other]) => other === port)) this.close(port)
    this.forwarded = forwarded
    for (const [port, protocol] of forwarded) this.open(port, Infinity, protocol > 0 ? name : undefined)
  }

  private open(port: number, end: number, text?: string) {
    const known = this.ports.get(port)
    if (known) {
      known.end = Math.max(known.end, end)
      known.text ??= text
      return
    }
    if (this.ports.size >= 2 * MAX_PORTS) return
    const server = createServer({ allowHalfOpen: true }, (socket) => {
      // The game connects to the address that it heard the announcement from, which is one that others can reach, too.
      if (isOwnAddress(socket.remoteAddress)) this.listener.connect(port, socket)
      else socket.destroy()
    })
    // A machine that has no more sockets to give refuses this one connection.
    server.on('error', () => {})
    const opened: OpenPort = { server, end, text }
    this.ports.set(port, opened)
    // The list of the game names the port of a world. On its number, the player's own server could not start.
    listen(server, text === undefined && port !== SERVER_PORT ? port : 0).then(
      (local) => {
        opened.local = local
        this.tellOf(opened)
      },
      () => this.close(port),
    )
  }

  private close(port: number) {
    this.ports.get(port)?.server.close()
    this.ports.delete(port)
  }

  private tell() {
    for (const [port, opened] of this.ports) {
      if (opened.end < performance.now()) this.close(port)
      else this.tellOf(opened)
    }
  }

  private tellOf({ local, text }: OpenPort) {
    if (local) this.listener.onOpen(local, text)
  }
}

/** Opens the same number as over there, or any other when that is taken. */
async function listen(server: Server, port: number): Promise<number> {
  try {
    await once(server.listen(port), 'listening')
  } catch (error) {
    if (!isSystemError(error, 'EADDRINUSE', 'EACCES')) throw error
    await once(server.listen(0), 'listening')
  }
  return (server.address() as AddressInfo).port
}
