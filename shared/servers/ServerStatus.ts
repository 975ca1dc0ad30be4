/** A game server's answer to a status request. `version.name` and `description` may also be keys of texts in `locales/`. */
export interface ServerStatus {
  version: { name: string; protocol: number }
  players: { max: number; online: number; sample?: { id: string; name: string }[] }
  /** Description of the server: a plain text, or the game's JSON text format. */
  description: string | object
  /** URL of the server's icon. */
  favicon: string
  /** Response time of the server, in ms. */
  ping: number
}

/** Status of a server before the first request. */
export const UNKNOWN_STATUS: Readonly<ServerStatus> = Object.freeze({
  version: { name: 'server.unknown', protocol: -1 },
  players: { max: -1, online: -1 },
  description: 'server.unknownDescription',
  favicon: '',
  ping: 0,
})

/**
 * Creates the status of a server that could not be reached.
 * @param description key of the text with the reason
 */
export function createFailureServerStatus(description: string): Readonly<ServerStatus> {
  return Object.freeze({
    version: Object.freeze({ name: 'server.unknown', protocol: -1 }),
    players: Object.freeze({ max: -1, online: -1 }),
    description,
    favicon: '',
    ping: -1,
  })
}
