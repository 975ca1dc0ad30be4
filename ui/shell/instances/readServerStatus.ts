import { UNKNOWN_STATUS, type ServerStatus } from '#shared/servers/ServerStatus'

/** What the answer holds itself. At an address, a server could have the launcher ask whatever the player's network has. */
const PICTURE = 'data:image/png;base64,'
/** The game shows pictures of 64 by 64 pixels, which need less. What is kept of larger ones would fill the storage of the pages. */
const MAX_PICTURE_LENGTH = 50_000
const MAX_TEXT_LENGTH = 5000
/** How the file begins: with a width and a height below 1024. Few bytes can unpack to so many pixels that the page stands still. */
const SMALL_PNG = /^.{16}(\0\0[\0-\x03].){2}/s

/** What a server says of itself, as far as it can be shown and kept: whoever runs it can have it say anything. */
export function readServerStatus(answer: unknown): ServerStatus {
  const { version, players, description, favicon, ping } = Object(answer)
  const isPicture = typeof favicon === 'string' && favicon.startsWith(PICTURE) && favicon.length <= MAX_PICTURE_LENGTH && isSmall(favicon)
  return {
    version: {
      name: typeof version?.name === 'string' ? version.name.slice(0, MAX_TEXT_LENGTH) : UNKNOWN_STATUS.version.name,
      protocol: toNumber(version?.protocol),
    },
    players: { max: toNumber(players?.max), online: toNumber(players?.online) },
    description: isShort(description) ? description : '',
    favicon: isPicture ? favicon : '',
    ping: toNumber(ping),
  }
}

const toNumber = (value: unknown) => (typeof value === 'number' ? value : -1)

function isSmall(favicon: string): boolean {
  try {
    return SMALL_PNG.test(atob(favicon.slice(PICTURE.length, PICTURE.length + 32)))
  } catch {
    return false
  }
}

function isShort(description: unknown): description is string | object {
  const isText = typeof description === 'string' || (typeof description === 'object' && !!description)
  return isText && JSON.stringify(description).length <= MAX_TEXT_LENGTH
}
