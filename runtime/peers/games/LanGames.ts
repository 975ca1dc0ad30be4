import { createSocket, type Socket } from 'node:dgram'
import { EventEmitter } from 'node:events'
import { networkInterfaces } from 'node:os'
import { isOwnAddress } from '../nat/ownAddresses.ts'

/** Multicast address and port on which the game announces worlds that are open to the local network. */
const ADDRESS = '224.0.2.60'
const PORT = 4445

/** Marks the launcher's announcements. Without it, two launchers on one machine would send each other the same world forever. */
const OWN_MARK = '[PEER]'

/** Maximum size of a world's announcement, in bytes. Those of the game are far shorter. */
const MAX_ANNOUNCEMENT = 2048

/** A world counts as closed after so long without an announcement, in ms. The game sends one every 1.5 seconds. */
const LIFETIME = 5000

/** Finds the worlds that games on this machine have opened to the local network, and announces friends' worlds to these games. */
export class LanGames extends EventEmitter<{ game: [port: number, text: string] }> {
  private socket?: Socket
  /** When each world was last announced, by its port. */
  private readonly openGames = new Map<number, number>()

  /** Whether a game on this machine has just announced a world on this port. */
  isOpen(port: number): boolean {
    return performance.now() - (this.openGames.get(port) ?? -Infinity) < LIFETIME
  }

  announce(port: number, text: string) {
    // The game finds the world's name between the first pair of tags, and the port between the second. Tags in the name become
    // blanks: if they were removed, the text around them could form a new tag.
    const safeText = text.replaceAll(/\[\/?(MOTD|AD)\]/g, ' ')
    this.socket?.send(`[MOTD]${safeText}[/MOTD][AD]${port}[/AD]${OWN_MARK}`, PORT, ADDRESS, () => {})
  }

  listen() {
    if (this.socket) return
    // The game listens on the same port, so it has to be shared.
    const socket = createSocket({ type: 'udp4', reuseAddr: true })
    this.socket = socket
    socket.on('message', (message, { address }) => {
      if (isOwnAddress(address)) this.hear(message.toString('utf8', 0, MAX_ANNOUNCEMENT))
    })
    // Without a network there are no worlds to find. The next connection to a friend tries again.
    socket.on('error', () => this.close())
    socket.bind(PORT, () => {
      // Keeps the announcements of friends' worlds on this machine.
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
    // Any program can announce an invalid port, for which friends would end the connection.
    if (!(port >= 1 && port <= 65535) || message.endsWith(OWN_MARK)) return
    this.openGames.set(port, performance.now())
    this.emit('game', port, text!.slice(0, 256))
  }
}

function join(socket: Socket, networkInterface: string) {
  try {
    socket.addMembership(ADDRESS, networkInterface)
  } catch {
    // Some interfaces, such as those of tunnels, support no multicast.
  }
}
