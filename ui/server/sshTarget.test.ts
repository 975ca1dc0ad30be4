/*
 * Checks how a typed host is split into name and port, which credentials result, and when a saved
 * target may be used again.
 */
import { expect, test } from 'vitest'
import { EMPTY_TARGET, getSSHOutput, readSavedTarget } from './sshTarget.ts'

// "::1" has nothing before its first colon and no brackets, so the pattern fails and the whole
// text is the name, with port 22.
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

// A target saved without a date takes that of the instance asked for, so it matches date 2 as
// well.
test('a new game in the folder of an earlier one does not know its machine', () => {
  const target = { ...EMPTY_TARGET, host: 'play.example' }
  const saved = { ...target, creationDate: 1 }
  expect([readSavedTarget(saved, 1), readSavedTarget(saved, 2), readSavedTarget(target, 2)]).toEqual([target, EMPTY_TARGET, target])
})
