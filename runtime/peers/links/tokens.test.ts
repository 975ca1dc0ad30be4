/*
 * Sends random tokens through text changes that chats make, and checks that `readToken` returns
 * what `writeToken` was given. A second test pairs each side with its counterpart from before
 * `HEAD`: `pack` writes without it, and `readAsBefore` reads without knowing it.
 */
import { randomBytes } from 'node:crypto'
import { deflateRawSync, inflateRawSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { readToken, writeToken } from './tokens.ts'

/**
 * The description has what `readToken` insists on: `v=0` first, then lines for `ice-ufrag` and
 * `fingerprint`. The id's 24 hex digits lie within the accepted 8 to 64 characters.
 */
const createToken = () => ({
  type: 'offer' as const,
  id: randomBytes(12).toString('hex'),
  description: `v=0\r\na=ice-ufrag:${randomBytes(4).toString('hex')}\r\na=ice-pwd:${randomBytes(16).toString('hex')}\r\na=fingerprint:sha-256 ${randomBytes(32).toString('hex')}\r\n`,
})
const pack = ({ type, id, description }: ReturnType<typeof createToken>) => deflateRawSync(`${type} ${id}\n${description}`)

/** Reads a token like older versions of the launcher, which do not know its `HEAD`. */
const readAsBefore = (text: string) => `${inflateRawSync(Buffer.from(text.slice(Math.max(0, text.search(/[\w-]{30}/))).replace(/\s/g, ''), 'base64url'))}`

const CHATS: Record<string, (text: string) => string> = {
  'takes signs for markup': (text) => text.replace(/[_*~|`]/g, ''),
  'breaks long lines': (text) => text.replace(/.{60}/g, '$&\r\n'),
  'adds blanks': (text) => text.replace(/.{17}/g, '$& \u200b'),
  'says who wrote': (text) => `Alice_in_Wonderland — today at 20:15\n${text}\nhere it is`,
  'takes it in two messages': (text) => text.replace(/.{150}/, '$&\n').replace(/^/gm, '[20:15] <Alice B.> '),
  'takes it in two messages, each below its sender': (text) => text.replace(/.{150}/, '$&\n\n').replace(/^(?=.)/gm, 'Alice B. — today at 20:15\n'),
  'has an older one above it': (text) => `Bob: ${writeToken(createToken())}\nAlice: ${text}`,
  'says in the last line that it was changed': (text) => `${text.replace(/.{60}/g, '$&\n')} (edited) by Alice`,
}

// Random tokens differ in where `+`, `/` and the line breaks fall, so one round would prove
// little.
test.each(Object.entries(CHATS))('a token survives a chat that %s', (_, send) => {
  for (let count = 0; count < 50; count++) {
    const token = createToken()
    expect(readToken(send(writeToken(token)))).toEqual(token)
  }
})

test('launchers with and without the head understand each other', () => {
  for (let count = 0; count < 50; count++) {
    const token = createToken()
    expect(readToken(`[20:15] Alice: ${pack(token).toString('base64url')}`)).toEqual(token)
    // Compares inflated text, because `writeToken` compresses at level 9 and `pack` at the default
    // level, so their bytes may differ.
    expect(readAsBefore(`[20:15] Alice: ${writeToken(token)}`)).toBe(`${inflateRawSync(pack(token))}`)
  }
})
