import { once } from 'node:events'
import { createServer, type Server, type Socket } from 'node:net'
import type { AddressInfo } from 'node:net'
import { isSystemError } from '../../files/presence.ts'
import { SERVER_PORT } from '#shared/servers/serverPort'
import type { ExposedPort } from '#shared/state/PeerState'
import { Throttle } from '../Throttle.ts'
import { MAX_PORTS } from '../messages.ts'
import { isOwnAddress } from '../nat/ownAddresses.ts'

/** Interval between two announcements of a friend's world to the local games, in ms. The game uses the same. */
const INTERVAL = 1500
/** A friend's world counts as closed after so long without an announcement, in ms. */
const LIFETIME = 6000

interface OpenPort {
  server: Server
  /** The port on this machine that leads to the friend's; undefined until it is open. */
  local?: number
  /** When the local port closes, unless the friend's world is announced again. Never for ports that the friend forwards. */
  end: number
  /** Name in the game's list of worlds; absent for ports of other programs. */
  text?: string
}

interface FriendPortsListener {
  /** Called when a program of this machine has connected to the local port for a friend's port. */
  connect(port: number, socket: Socket): void
  /** Called every 1.5 seconds for each local port that leads to a friend, so that games keep the friend's world in their list. */
  onOpen(localPort: number, text?: string): void
}

/** Opens the ports of a friend's machine on this one, so that local programs can connect to them. */
export class FriendPorts {
  /** Ports that lead to the friend's machine, by their numbers there. */
  private readonly ports = new Map<number, OpenPort>()
  private forwarded: ExposedPort[] = []
  private readonly latestForwarded = new Throttle<[ExposedPort[], string]>((latest) => this.forward(...latest))
  private readonly timer = setInterval(() => this.tell(), INTERVAL)

  constructor(private readonly listener: FriendPortsListener) {}

  /** Opens the port of a friend's world. Called again and again for as long as the world is open. */
  addGame(port: number, text: string) {
    this.open(port, performance.now() + LIFETIME, text)
  }

  /**
   * Opens the ports that the friend forwards, and closes those that are no longer forwarded.
   * @param name shown in the game's list for ports that belong to a server of the game
   */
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
      // Other machines can connect to this port, too, because the game needs the address from which the world was announced.
      if (isOwnAddress(socket.remoteAddress)) this.listener.connect(port, socket)
      else socket.destroy()
    })
    // If the system has no more sockets, only the new connection fails.
    server.on('error', () => {})
    const opened: OpenPort = { server, end, text }
    this.ports.set(port, opened)
    // A friend's world gets any free port: the game's list tells the number, and the user's own server may need the friend's.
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

/** Listens on this port, or on any free one if it is in use. */
async function listen(server: Server, port: number): Promise<number> {
  try {
    await once(server.listen(port), 'listening')
  } catch (error) {
    if (!isSystemError(error, 'EADDRINUSE', 'EACCES')) throw error
    await once(server.listen(0), 'listening')
  }
  return (server.address() as AddressInfo).port
}
