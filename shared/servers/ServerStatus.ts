/** What a game server says of itself. `version.name` and `description` may also be message keys. */
export interface ServerStatus {
  version: { name: string; protocol: number }
  players: { max: number; online: number; sample?: { id: string; name: string }[] }
  /** A text, or the game's own form of formatted text. */
  description: string | object
  /** The address of an image. */
  favicon: string
  /** How long the server took to answer, in milliseconds. */
  ping: number
}

/** The status of a server that nobody has asked yet. */
export const UNKNOWN_STATUS: Readonly<ServerStatus> = Object.freeze({
  version: { name: 'server.unknown', protocol: -1 },
  players: { max: -1, online: -1 },
  description: 'server.unknownDescription',
  favicon: '',
  ping: 0,
})

/** The status of a server that did not answer; the description is a message key that tells why. */
export function createFailureServerStatus(description: string): Readonly<ServerStatus> {
  return Object.freeze({
    version: Object.freeze({ name: 'server.unknown', protocol: -1 }),
    players: Object.freeze({ max: -1, online: -1 }),
    description,
    favicon: '',
    ping: -1,
  })
}
