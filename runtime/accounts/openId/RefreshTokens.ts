import { LAUNCHER_NAME } from '../../core/launcherName.ts'
import type { SecretStorage } from '../../core/secrets/SecretStorage.ts'

/** What signs an account in again. */
interface StoredSignIn {
  refreshToken: string
  /** The account's id at its issuer: people may sign in with several accounts under one name. */
  subject?: string
}

/** By issuer, since one name may serve at several. */
type Entry = Record<string, StoredSignIn | undefined>

/** Keeps what signs players in again, in one secret for each login name. */
export class RefreshTokens {
  /**
   * What this run has changed, by name: a desktop without a keyring stores nothing. It is apart from what is stored, which
   * may only be readable later.
   */
  readonly #changes = new Map<string, Entry>()
  #written: Promise<unknown> = Promise.resolve()

  constructor(private readonly secrets: SecretStorage) {}

  /** Fails when there may be one that cannot be read now. */
  async get(name: string, issuer: string): Promise<StoredSignIn | undefined> {
    const changes = this.#changes.get(name) ?? {}
    return issuer in changes ? changes[issuer] : (await this.#read(name))[issuer]
  }

  /** @param signIn left out, the stored one is removed */
  async put(name: string, issuer: string, signIn?: StoredSignIn): Promise<void> {
    this.#changes.set(name, { ...this.#changes.get(name), [issuer]: signIn })
    // One after the other, so that the last one stays.
    await (this.#written = this.#written.then(() => this.#write(name, !signIn)))
  }

  /** Puts a sign-in in the place of the one that it renews, or nothing. Whoever has signed out or in meanwhile stays so. */
  async replace(name: string, issuer: string, old: StoredSignIn, signIn?: StoredSignIn): Promise<void> {
    const changes = this.#changes.get(name) ?? {}
    const isCurrent = !(issuer in changes) || changes[issuer]?.refreshToken === old.refreshToken
    if (isCurrent) await this.put(name, issuer, signIn)
  }

  /** Removes what signs the account with this id in again, at whatever issuer. */
  async forget(name: string, subject: string): Promise<void> {
    const stored = await this.#read(name).catch(async () => {
      // It cannot be told whose it is, and this player wants to be signed out.
      await this.secrets.put(SERVICE, name, '')
      return {}
    })
    const entry: Entry = { ...stored, ...this.#changes.get(name) }
    const issuers = Object.keys(entry).filter((issuer) => entry[issuer]?.subject === subject)
    await Promise.all(issuers.map((issuer) => this.put(name, issuer)))
  }

  async #write(name: string, isRemoval: boolean) {
    try {
      const entry = { ...(await this.#read(name)), ...this.#changes.get(name) }
      const isEmpty = Object.values(entry).every((signIn) => !signIn)
      await this.secrets.put(SERVICE, name, isEmpty ? '' : JSON.stringify(entry))
    } catch {
      // What cannot be read stays, except for a player who wants to be signed out.
      if (isRemoval) await this.secrets.put(SERVICE, name, '')
    }
  }

  async #read(name: string): Promise<Entry> {
    return parse(await this.secrets.get(SERVICE, name))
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
