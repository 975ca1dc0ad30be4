import { createSocket, type Socket } from 'node:dgram'
import { EventEmitter } from 'node:events'
import { networkInterfaces } from 'node:os'
import { isOwnAddress } from '../nat/ownAddresses.ts'

/** Where the game tells the local network of a world that is open to it, and where it listens for others. */
const ADDRESS = '224.0.2.60'
const PORT = 4445

/** Stands behind what this launcher announces. Two of them on one machine would else send each other one game for ever. */
const OWN_MARK = '[PEER]'

/** In bytes. Games announce themselves in far fewer. */
const MAX_ANNOUNCEMENT = 2048

/** How long a game is taken to be open after it was last heard of. It announces itself every 1.5 seconds. */
const LIFETIME = 5000

/** The worlds that players of this machine have opened to the local network, and those of friends, told to its games. */
export class LanGames extends EventEmitter<{ game: [port: number, text: string] }> {
  private socket?: Socket
  /** When each was last heard of, by its port. */
  private readonly openGames = new Map<number, number>()

  /** Whether a game on this machine has announced this port just now. */
  isOpen(port: number): boolean {
    return performance.now() - (this.openGames.get(port) ?? -Infinity) < LIFETIME
  }

  /** Tells the games on this machine of a world. */
  announce(port: number, text: string) {
    // The game finds the text between the first pair of these, and the port between the others. Without the blank, what
    // stands around one could join to another.
    const safeText = text.replaceAll(/\[\/?(MOTD|AD)\]/g, ' ')
    this.socket?.send(`[MOTD]${safeText}[/MOTD][AD]${port}[/AD]${OWN_MARK}`, PORT, ADDRESS, () => {})
  }

  listen() {
    if (this.socket) return
    // The game needs the same port.
    const socket = createSocket({ type: 'udp4', reuseAddr: true })
    this.socket = socket
    socket.on('message', (message, { address }) => {
      if (isOwnAddress(address)) this.hear(message.toString('utf8', 0, MAX_ANNOUNCEMENT))
    })
    // Without a network there are no games of others, and the next connection tries again.
    socket.on('error', () => this.close())
    socket.bind(PORT, () => {
      // Nothing of it leaves this machine.
      socket.setMulticastTTL(0)
      for (const { address, family } of Object.values(networkInterfaces()).flatMap((addresses) => addresses ?? [])) {
        if (family === 'IPv4') join(socket, address)
      }
    })
  }

  close() {
    this.socket?.close()
    this.socket = undefined
    this.openGames.clear()
  }

  private hear(message: string) {
    const [, text, digits] = /^\[MOTD\](.*?)\[\/MOTD\]\[AD\](?:.*:)?(\d{1,5})\[\/AD\]/s.exec(message) ?? []
    const port = Number(digits)
    // Any program can announce what is no port. Friends would take it for a lie of this launcher.
    if (!(port >= 1 && port <= 65535) || message.endsWith(OWN_MARK)) return
    this.openGames.set(port, performance.now())
    this.emit('game', port, text!.slice(0, 256))
  }
}

function join(socket: Socket, networkInterface: string) {
  try {
    socket.addMembership(ADDRESS, networkInterface)
  } catch {
    // Some interfaces, such as those of tunnels, have no groups.
  }
}
