import { AnyError } from '#shared/exceptions/AnyError'

/** Keeps the user's secrets out of plain files. */
export interface SecretStorage {
  /**
   * Fails with a `KeyringError` when there is a secret that cannot be read now. It is not lost.
   * @returns nothing when there is none
   */
  get(service: string, account: string): Promise<string | undefined>
  /** An empty value removes the secret. Never fails: callers keep the secret for as long as the program runs. */
  put(service: string, account: string, value: string): Promise<void>
}

/** The system's keyring, which holds the key of the secrets, is missing or locked. */
export const KeyringError = AnyError.make('KeyringError')
