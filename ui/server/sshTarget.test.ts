import { expect, test } from 'vitest'
import { EMPTY_TARGET, getSSHOutput } from './sshTarget.ts'

test.each([
  ['play.example', 'play.example', 22],
  [' play.example:2022', 'play.example', 2022],
  ['::1', '::1', 22],
  ['[::1]:2022', '::1', 2022],
])('%j', (host, name, port) => {
  expect(getSSHOutput({ ...EMPTY_TARGET, host }, 'secret')).toMatchObject({ host: name, port, credentials: { password: 'secret' } })
})

test('with a key, the password opens the key alone', () => {
  const { credentials } = getSSHOutput({ ...EMPTY_TARGET, privateKeyPath: '/key' }, 'secret') as { credentials: object }
  expect(credentials).toEqual({ privateKey: '/key', passphrase: 'secret' })
})
