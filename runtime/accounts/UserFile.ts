import { readFile, unlink } from 'node:fs/promises'
import type { UserProfile } from '#shared/accounts/UserProfile'
import { UserSchema } from '#shared/schemas/user'
import type { Logger } from '../core/logs/Logger.ts'
import { parseJson } from '../files/parseJson.ts'
import { handleOnlyNotFound } from '../files/presence.ts'
import { OWNER_ONLY, replaceFile } from '../files/replaceFile.ts'
import { SafeJsonSerializer } from '../files/SafeJsonSerializer.ts'
import { setAside } from '../files/setAside.ts'
import type { UserTokenStorage } from './keys.ts'
import { rekeyProfiles } from './offline.ts'
import { preprocessUserData } from './preprocessUserData.ts'

type Users = Record<string, UserProfile>

interface StoredUsers {
  users: Users
  launcherAccounts: string[]
}

const SAVE_DELAY = 1000

/** The accounts in `user.json`, without their tokens. */
export class UserFile {
  readonly #serializer: SafeJsonSerializer<StoredUsers>
  /** Ids of all accounts ever found in the game's own launcher. Those that the user has removed since are not added again. */
  readonly launcherAccounts = new Set<string>()
  #timer?: NodeJS.Timeout
  #hasChanged = false
  #written = Promise.resolve()

  /** @param getUsers returns the accounts that are written to `user.json` */
  constructor(
    private readonly path: string,
    private readonly getUsers: () => Users,
    private readonly logger: Logger,
  ) {
    this.#serializer = new SafeJsonSerializer(UserSchema, logger)
  }

  /** Reads `user.json`. Rejects if the file exists, but cannot be read. A file with invalid content is set aside. */
  async read(tokens: UserTokenStorage): Promise<Users> {
    const text = await readFile(this.path, 'utf8').catch(handleOnlyNotFound)
    if (text === undefined) return {}
    const stored = parseFile(text)
    if (!stored) {
      this.logger.error(await setAside(this.path))
      await unlink(this.path)
      return {}
    }
    for (const id of stored.launcherAccounts) this.launcherAccounts.add(id)
    const users = await preprocessUserData(stored.users, tokens)
    return Object.fromEntries(Object.entries(users).flatMap(([id, user]) => this.#repair(id, user)))
  }

  /** Repairs each account by itself, so that a broken one does not affect the others. */
  #repair(id: string, user: object): [string, UserProfile][] {
    const { users } = this.#serializer.deserialize(Buffer.from(JSON.stringify({ users: { [id]: user } })))
    return Object.values(users).map((valid) => [id, rekeyProfiles(valid)])
  }

  /** Writes `user.json` once no account has changed for a second. */
  saveSoon() {
    this.#hasChanged = true
    clearTimeout(this.#timer)
    this.#timer = setTimeout(() => this.save(), SAVE_DELAY)
  }

  /** Writes all changes of accounts at once. */
  save(): Promise<void> {
    clearTimeout(this.#timer)
    if (this.#hasChanged) this.#written = this.#write()
    return this.#written
  }

  async #write() {
    this.#hasChanged = false
    try {
      await replaceFile(this.path, this.#serializer.serialize({ users: this.getUsers(), launcherAccounts: [...this.launcherAccounts] }), {
        overwrite: true,
        mode: OWNER_ONLY,
      })
    } catch (error) {
      this.#hasChanged = true
      this.logger.error(error as Error)
    }
  }
}

function parseFile(text: string): { users: object; launcherAccounts: string[] } | undefined {
  try {
    const { users = {}, launcherAccounts } = parseJson(text)
    if (typeof users !== 'object' || !users) return undefined
    return { users, launcherAccounts: Array.isArray(launcherAccounts) ? launcherAccounts : [] }
  } catch {
    return undefined
  }
}
