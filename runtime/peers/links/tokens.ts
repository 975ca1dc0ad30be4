import { deflateRawSync, inflateRawSync } from 'node:zlib'
import { AnyError } from '#shared/exceptions/AnyError'

/** What one player sends to the other. Both sides know the connection by the same id. */
interface PeerToken {
  type: 'offer' | 'answer'
  id: string
  /** The session description of the WebRTC standard. */
  description: string
}

/** Far more than any network has addresses for. */
const MAX_LENGTH = 16 * 1024

/** One line of text that survives chats and addresses. */
export function writeToken({ type, id, description }: PeerToken): string {
  return deflateRawSync(`${type} ${id}\n${description}`, { level: 9 }).toString('base64url')
}

/** What chats and people put before a token, such as a name and a time, has no word as long as this. */
const TOKEN_START = /[\w-]{30}/

/** @param text as it was pasted: chats break long lines */
export function readToken(text: string): PeerToken {
  const token = text.slice(Math.max(0, text.search(TOKEN_START))).replace(/[\s\u200b\ufeff]/g, '')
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

function inflate(text: string): string {
  try {
    return inflateRawSync(Buffer.from(text.slice(0, MAX_LENGTH), 'base64url'), { maxOutputLength: MAX_LENGTH }).toString()
  } catch {
    throw createTokenError()
  }
}

const createTokenError = () => new AnyError('PeerTokenError', 'This text is no token of another launcher. Ask for it again.')
