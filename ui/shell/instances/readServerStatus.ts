import { UNKNOWN_STATUS, type ServerStatus } from '#shared/servers/ServerStatus'

/**
 * Beginning of an icon that a game server may send. Other URLs are refused: with them, a server could make the launcher send requests
 * within the user's network.
 */
const PICTURE = 'data:image/png;base64,'
/**
 * Maximum length of a server's icon as a data URL, in characters. The game shows 64 × 64 pixels, which need less. Larger pictures
 * would fill the local storage.
 */
const MAX_PICTURE_LENGTH = 50_000
const MAX_TEXT_LENGTH = 5000
/** Header of a PNG with a width and height below 1024. A small file can unpack to so many pixels that the page freezes. */
const SMALL_PNG = /^.{16}(\0\0[\0-\x03].){2}/s

/** Reads the status that a game server has sent. It may contain anything, so wrong types are replaced and long texts cut or dropped. */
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
