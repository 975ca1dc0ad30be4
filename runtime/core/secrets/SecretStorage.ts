import { AnyError } from '#shared/exceptions/AnyError'

export interface SecretStorage {
  /**
   * Reads a secret, such as an account's token. Rejects with a `KeyringError` if it cannot be read at the moment.
   * @returns undefined if there is no secret
   */
  get(service: string, account: string): Promise<string | undefined>
  /** Stores a secret; an empty value deletes it. Never rejects: callers keep the secret in memory while the launcher runs. */
  put(service: string, account: string, value: string): Promise<void>
}

/** The system's keyring, which holds the key of the secrets, is missing or locked. */
export const KeyringError = AnyError.make('KeyringError')
