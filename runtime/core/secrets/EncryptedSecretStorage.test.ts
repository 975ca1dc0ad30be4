/*
 * Checks `EncryptedSecretStorage` on real files, with a function in place of the keyring. `open`
 * returns a new storage each time, with nothing in memory, so what a second one reads must have
 * come from the disk. The tests cover wrong keys and damaged files, a locked keyring, and secrets
 * that wait in memory until a key is available.
 */
import { randomBytes } from 'node:crypto'
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { EncryptedSecretStorage } from './EncryptedSecretStorage.ts'
import { KeyringError } from './SecretStorage.ts'

let folder: string
beforeEach(() => void (folder = createTestFolder()))

const open = (key?: Buffer) => new EncryptedSecretStorage(join(folder, 'secret'), async () => key ?? Promise.reject(new KeyringError('It is locked')))
const account = ['tarq/https://example.org', 'steve'] as const
const file = () => join(folder, 'secret', 'tarq!https!example.org@steve')

test('a secret outlives the program, unreadable without the key', async () => {
  const key = randomBytes(32)
  await open(key).put(...account, 'пароль')
  expect(await open(key).get(...account)).toBe('пароль')
  expect((await readFile(file())).includes('пароль')).toBe(false)
  expect(await open(randomBytes(32)).get(...account)).toBeUndefined()

  const damaged = await readFile(file())
  // Flips one bit of the encrypted text. The authentication tag of GCM no longer matches, so
  // decryption throws and `get` returns nothing.
  damaged[damaged.length - 1]! ^= 1
  await writeFile(file(), damaged)
  expect(await open(key).get(...account)).toBeUndefined()

  await open(key).put(...account, '')
  expect(await readdir(join(folder, 'secret'))).toEqual([])
})

test('without a keyring nothing is written, and what was there stays', async () => {
  await open().put(...account, 'first')
  expect(await readdir(folder)).toEqual([])

  const key = randomBytes(32)
  await open(key).put(...account, 'first')
  await open().put(...account, 'second')
  // If the secret counted as missing, the user would be signed out.
  await expect(open().get(...account)).rejects.toBeInstanceOf(KeyringError)
  // The file is read before the key is requested, so a secret that was never stored needs no
  // keyring.
  expect(await open().get('tarq', 'nobody')).toBeUndefined()
  expect(await open(key).get(...account)).toBe('first')
})

test('what was put while the keyring was locked is stored once it is unlocked, also by a player who takes their time', async () => {
  const key = randomBytes(32)
  let isLocked = true
  let unlock = () => {}
  const storage = new EncryptedSecretStorage(join(folder, 'secret'), async (onLate) => {
    if (!isLocked) return key
    // Plays the late answer of the keyring: later calls get the key, and `onLate` makes the
    // storage try again.
    unlock = () => ((isLocked = false), onLate!())
    throw new KeyringError('It is locked')
  })
  await storage.put(...account, 'first')
  await storage.put('tarq', 'gone', 'first')
  // An empty value also removes the waiting one. Otherwise "gone" would be written after the
  // unlocking, and the folder would hold two files at the end.
  await storage.put('tarq', 'gone', '')
  unlock()
  // `unlock` does not return the promise of the writing, so the test has to poll for the result.
  await expect.poll(() => open(key).get(...account)).toBe('first')

  isLocked = true
  await storage.put(...account, 'second')
  isLocked = false
  // The launcher calls this method when it quits.
  await storage.storeWaiting()
  expect(await open(key).get(...account)).toBe('second')
  expect(await readdir(join(folder, 'secret'))).toHaveLength(1)
})
