import { randomBytes } from 'node:crypto'
import { setTimeout } from 'node:timers/promises'
import { KeyringError } from './SecretStorage.ts'

const NO_KEYRING = 'The system has no keyring, or it is locked. Until it is there, sign-ins can be neither renewed nor kept.'

/** How long to wait for a player who is asked to unlock the keyring, and how long to leave one alone who does not. */
const PATIENCE = 10_000

/**
 * Finds the key of this user's secrets in the system's keyring, and puts a new one there the first time.
 * @param onUnavailable hears once why there is no keyring
 * @returns what gives the key, or fails with a `KeyringError`
 */
export function createKeyringKey(
  name: string,
  onUnavailable: (error: Error) => void,
  read: (name: string) => Promise<Buffer> = readKey,
): (onLate?: () => void) => Promise<Buffer> {
  let key: Promise<Buffer> | undefined
  let isReported = false

  /** The answer may still come when nobody waits for it any more. */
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
  // On Linux, the kernel's own keyring would take its place where there is no other, but it forgets everything at a restart.
  const entry = new AsyncEntry(name, 'secret-storage-key', { linux: { store: 'secret-service' } })
  const stored = await entry.getPassword()
  if (stored) return Buffer.from(stored, 'base64')
  const key = randomBytes(32)
  await entry.setPassword(key.toString('base64'))
  return key
}
