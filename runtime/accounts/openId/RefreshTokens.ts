import { LAUNCHER_NAME } from '../../core/launcherName.ts'
import type { SecretStorage } from '../../core/secrets/SecretStorage.ts'

interface StoredSignIn {
  refreshToken: string
  /** The account's id at its issuer. Users may have several accounts with the same name. */
  subject?: string
}

/** Stored sign-ins with the same login name, by the URL of the server that has issued them. */
type Entry = Record<string, StoredSignIn | undefined>

/** Stores the tokens by which sign-ins are renewed, in one secret for each login name. */
export class RefreshTokens {
  /**
   * Sign-ins that have changed since the launcher started, by login name: a desktop without a keyring stores nothing. Separate
   * from the stored data, which may only be readable later.
   */
  readonly #changes = new Map<string, Entry>()
  #written: Promise<unknown> = Promise.resolve()

  constructor(private readonly secrets: SecretStorage) {}

  /** Returns a stored sign-in. Rejects if there may be one that cannot be read at the moment. */
  async get(name: string, issuer: string): Promise<StoredSignIn | undefined> {
    const changes = this.#changes.get(name) ?? {}
    return issuer in changes ? changes[issuer] : (await this.#read(name))[issuer]
  }

  /**
   * Stores a sign-in for its next renewal.
   * @param signIn undefined to remove the stored one
   */
  async put(name: string, issuer: string, signIn?: StoredSignIn): Promise<void> {
    this.#changes.set(name, { ...this.#changes.get(name), [issuer]: signIn })
    // Changes are written one after the other, so that the last one wins.
    await (this.#written = this.#written.then(() => this.#write(name, !signIn)))
  }

  /** Replaces a sign-in by its renewal, or removes it. Does nothing if the user has signed in or out meanwhile. */
  async replace(name: string, issuer: string, old: StoredSignIn, signIn?: StoredSignIn): Promise<void> {
    const changes = this.#changes.get(name) ?? {}
    const isCurrent = !(issuer in changes) || changes[issuer]?.refreshToken === old.refreshToken
    if (isCurrent) await this.put(name, issuer, signIn)
  }

  /** Removes the sign-ins of the account with this id, at all issuers. */
  async forget(name: string, subject: string): Promise<void> {
    const stored = await this.#read(name).catch(async () => {
      // The stored sign-in may belong to another account, but the user wants to be signed out.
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
      // Stored sign-ins that cannot be read are kept, unless the user wants to be signed out.
      if (isRemoval) await this.secrets.put(SERVICE, name, '')
    }
  }

  async #read(name: string): Promise<Entry> {
    return parse(await this.secrets.get(SERVICE, name))
  }
}

const SERVICE = `${LAUNCHER_NAME}-oauth`

/** Parses the stored sign-ins of a login name. Damaged data counts as none. */
function parse(text = '{}'): Entry {
  try {
    return { ...JSON.parse(text) }
  } catch {
    return {}
  }
}
