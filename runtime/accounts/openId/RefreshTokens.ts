import { LAUNCHER_NAME } from '../../core/launcherName.ts'
import type { SecretStorage } from '../../core/secrets/SecretStorage.ts'

/** What signs an account in again. */
export interface StoredSignIn {
  refreshToken: string
  /** The account's id at its issuer: people may sign in with several accounts under one name. */
  subject?: string
}

/** By issuer, since one name may serve at several. */
type Entry = Record<string, StoredSignIn | undefined>

/** Keeps what signs players in again, in one secret for each login name. */
export class RefreshTokens {
  /** Kept here too, since a desktop without a keyring stores nothing. */
  readonly #entries = new Map<string, Promise<Entry>>()
  #written: Promise<unknown> = Promise.resolve()

  constructor(private readonly secrets: SecretStorage) {}

  async get(name: string, issuer: string): Promise<StoredSignIn | undefined> {
    return (await this.#read(name))[issuer]
  }

  /** @param signIn left out, the stored one is removed */
  async put(name: string, issuer: string, signIn?: StoredSignIn): Promise<void> {
    const entry = await this.#read(name)
    if (signIn) entry[issuer] = signIn
    else delete entry[issuer]
    const text = Object.keys(entry).length ? JSON.stringify(entry) : ''
    // One after the other, so that the last one stays.
    await (this.#written = this.#written.then(() => this.secrets.put(SERVICE, name, text)))
  }

  #read(name: string): Promise<Entry> {
    const known = this.#entries.get(name)
    if (known) return known
    const entry = this.secrets.get(SERVICE, name).then(parse)
    this.#entries.set(name, entry)
    return entry
  }
}

const SERVICE = `${LAUNCHER_NAME}-oauth`

/** From an entry that cannot be read, nobody is signed in. */
function parse(text = '{}'): Entry {
  try {
    return { ...JSON.parse(text) }
  } catch {
    return {}
  }
}
