import { randomBytes } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { KeyringError } from './SecretStorage.ts'

const NO_KEYRING = 'The system has no keyring, or it is locked. Until it is there, sign-ins can be neither renewed nor kept.'

/** Timeout for the keyring, in ms, while the user may be asked to unlock it. After a failure, the next attempt waits as long. */
const PATIENCE = 10_000

/**
 * Reads the key for this user's secrets from the system's keyring, or stores a new one there.
 * @param onUnavailable called once, if there is no keyring
 * @returns a function that resolves with the key or rejects with a `KeyringError`
 */
export function createKeyringKey(
  name: string,
  onUnavailable: (error: Error) => void,
  read: (name: string) => Promise<Buffer> = readKey,
): (onLate?: () => void) => Promise<Buffer> {
  let key: Promise<Buffer> | undefined
  let isReported = false

  /** Reads the key from the keyring. It is still used if it comes after the timeout. */
  function ask(): Promise<Buffer> {
    const answer = read(name)
    answer.catch(async () => {
      await setTimeout(PATIENCE, undefined, { ref: false })
      key = undefined
    })
    return answer
  }

  return async (onLate) => {
    const answer = (key ??= ask())
    const timeout = new AbortController()
    try {
      return await Promise.race([answer, failAfter(PATIENCE, timeout.signal)])
    } catch (cause) {
      answer.then(onLate, () => {})
      const error = new KeyringError(NO_KEYRING, { cause })
      if (!isReported) onUnavailable(error)
      isReported = true
      throw error
    } finally {
      timeout.abort()
    }
  }
}

async function failAfter(time: number, signal: AbortSignal): Promise<never> {
  await setTimeout(time, undefined, { signal })
  throw new Error('The keyring does not answer')
}

async function readKey(name: string): Promise<Buffer> {
  const { AsyncEntry } = await import('@napi-rs/keyring')
  // Without this option, the library may use the kernel's keyring on Linux, which loses everything at a restart.
  const entry = new AsyncEntry(name, 'secret-storage-key', { linux: { store: 'secret-service' } })
  const stored = await entry.getPassword()
  if (stored) return Buffer.from(stored, 'base64')
  const key = randomBytes(32)
  await entry.setPassword(key.toString('base64'))
  return key
}
