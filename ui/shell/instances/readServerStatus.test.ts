/*
 * Compares whole results of `readServerStatus` for one well-formed answer and many malformed ones,
 * so that a surplus field such as `sample` fails the test.
 */
import { expect, test } from 'vitest'
import { UNKNOWN_STATUS } from '#shared/servers/ServerStatus'
import { readServerStatus } from './readServerStatus.ts'

/** Returns a data URL with the header of a square PNG of this size. */
const createPicture = (size: number) => {
  const head = Buffer.from('89504e470d0a1a0a0000000d494844520000000000000000', 'hex')
  // Width and height are big-endian: 64 ends in the bytes 00 40, which the size check accepts,
  // while 16,000 ends in 3e 80.
  head.writeUInt32BE(size, 16)
  head.writeUInt32BE(size, 20)
  return `data:image/png;base64,${head.toString('base64')}`
}

test('whatever a server says can be shown, and keeps its room', () => {
  const status = {
    version: { name: '1.20.4', protocol: 765 },
    players: { max: 20, online: 3 },
    description: { text: 'Islands' },
    favicon: createPicture(64),
    ping: 5,
  }
  expect(readServerStatus({ ...status, sample: 'x'.repeat(1e6) })).toEqual(status)
  const nothing = { ...UNKNOWN_STATUS, description: '', ping: -1 }
  // These fail, in this order, at the prefix, the length, the pixel size, the decoding and the
  // type.
  const pictures = ['https://router.example/restart', `${status.favicon}${'A'.repeat(1e6)}`, createPicture(16_000), 'data:image/png;base64,=', 5]
  for (const favicon of pictures) expect(readServerStatus({ favicon })).toEqual(nothing)
  const odd = { version: null, players: 5, description: { text: 'x'.repeat(1e6) }, ping: 'late' }
  for (const answer of [undefined, null, 'text', {}, odd]) expect(readServerStatus(answer)).toEqual(nothing)
})
