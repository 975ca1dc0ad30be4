import { randomBytes } from 'node:crypto'
import { AnyError } from '#shared/exceptions/AnyError'

const NO_KEYRING = 'The system offers no keyring to protect secrets with: accounts have to sign in again after a restart'

/**
 * Finds the key of this user's secrets in the system's keyring, and puts a new one there the first time.
 * @param onUnavailable hears once why there is no keyring
 */
export function createKeyringKey(name: string, onUnavailable: (error: Error) => void): () => Promise<Buffer | undefined> {
  let key: Promise<Buffer> | undefined
  let isReported = false

  return async () => {
    key ??= readKey(name)
    try {
      return await key
    } catch (error) {
      // The user may unlock the keyring later.
      key = undefined
      if (!isReported) onUnavailable(new AnyError('KeyringError', NO_KEYRING, { cause: error }))
      isReported = true
      return undefined
    }
  }
}

async function readKey(name: string): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // On Linux, the kernel's own keyring would take its place where there is no other, but it forgets everything at a restart.
  const entry = new AsyncEntry(name, 'secret-storage-key', { linux: { store: 'secret-service' } })
  const stored = await entry.getPassword()
  if (stored) return Buffer.from(stored, 'base64')
  const key = randomBytes(32)
  await entry.setPassword(key.toString('base64'))
  return key
}
