import { expect, test } from 'vitest'
import { UNKNOWN_STATUS } from '#shared/servers/ServerStatus'
import { readServerStatus } from './readServerStatus.ts'

test('whatever a server says can be shown, and keeps its room', () => {
  const status = {
    version: { name: '1.20.4', protocol: 765 },
    players: { max: 20, online: 3 },
    description: { text: 'Islands' },
    favicon: 'data:image/png;base64,iVBORw0=',
    ping: 5,
  }
  expect(readServerStatus({ ...status, sample: 'x'.repeat(1e6) })).toEqual(status)
  const nothing = { ...UNKNOWN_STATUS, description: '', ping: -1 }
  const pictures = ['https://router.example/restart', `${status.favicon}${'A'.repeat(1e6)}`, 5]
  for (const favicon of pictures) expect(readServerStatus({ favicon })).toEqual(nothing)
  const odd = { version: null, players: 5, description: { text: 'x'.repeat(1e6) }, ping: 'late' }
  for (const answer of [undefined, null, 'text', {}, odd]) expect(readServerStatus(answer)).toEqual(nothing)
})
