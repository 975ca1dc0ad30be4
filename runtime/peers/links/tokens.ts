import { deflateRawSync, inflateRawSync } from 'node:zlib'
import { AnyError } from '#shared/exceptions/AnyError'

/** The text that players send each other to connect. Offer and answer have the same id. */
interface PeerToken {
  type: 'offer' | 'answer'
  id: string
  /** The sender's session description, as in the WebRTC standard. */
  description: string
}

/** Maximum length of a token, in characters, both compressed and not. Far more than any network has addresses for. */
const MAX_LENGTH = 16 * 1024

/**
 * The beginning of every token: compressed data without content. Older launchers look for the first 30 letters, digits, `_` and
 * `-` in a row, and the rest of a token also has other characters.
 */
const HEAD = 'AggggAACCCCAAAIIIIAA'.repeat(2)

/** Creates a token that survives chats. Many take `_`, `*`, `~`, `|` and backticks for markup, and remove them. */
export function writeToken({ type, id, description }: PeerToken): string {
  return HEAD + deflateRawSync(`${type} ${id}\n${description}`, { level: 9 }).toString('base64')
}

/** Matches the start of an older launcher's token, without `HEAD`. Names and times before it contain no word as long as this. */
const OLD_START = /[\w-]{30}/

/** Matches sender and time of a chat message. Some chats split a token into several, so these can also be in its middle. */
const SENDER = /^.{0,60}[^\w+/=\s\u200b\ufeff-] +(?=[\w+/=-]{20})/gm
/** Matches the sender and time of a chat message on a line of their own. */
const SENDER_LINE = /^(?!.*[\w+/=-]{20})(?=.*[^\w+/=\s\u200b\ufeff-]).{1,60}[\r\n]\s*(?=[\w+/=-]{20})/gm

/**
 * Finds and reads the token that another player has sent.
 * @param pasted text from a chat, which may contain line breaks, names and times
 */
export function readToken(pasted: string): PeerToken {
  const text = pasted.replace(SENDER, '').replace(SENDER_LINE, '')
  const whole = withoutBlanks(text)
  // If several messages were copied, the newest token counts.
  const start = whole.lastIndexOf(HEAD)
  const token = start < 0 ? withoutBlanks(text.slice(Math.max(0, text.search(OLD_START)))) : whole.slice(start)
  const [, type, id, description] = /^(offer|answer) ([\w-]{8,64})\n(v=0\r?\n.*)$/s.exec(inflate(token)) ?? []
  if (!type || !/^a=ice-ufrag:/m.test(description!) || !/^a=fingerprint:/m.test(description!)) throw createTokenError()
  return { type: type as PeerToken['type'], id: id!, description: description! }
}

export function isToken(text: string): boolean {
  try {
    return !!readToken(text)
  } catch {
    return false
  }
}

const withoutBlanks = (text: string) => text.replace(/[\s\u200b\ufeff]/g, '')

function inflate(text: string): string {
  try {
    return inflateRawSync(Buffer.from(text.slice(0, MAX_LENGTH), 'base64url'), { maxOutputLength: MAX_LENGTH }).toString()
  } catch {
    throw createTokenError()
  }
}

const createTokenError = () => new AnyError('PeerTokenError', 'This text is no token of another launcher. Ask for it again.')
