import { SWRVCache } from 'swrv'
import { markRaw } from 'vue'

/** What the fetch cache knows of a key. */
export interface FetchState<Data = any> {
  data?: Data
  error?: unknown
  isValidating: boolean
}

declare global {
  /** Differs with each build of the pages, which puts its value in the place of the name. */
  var pagesBuild: string | undefined
}

interface Entry {
  data: FetchState
  /** Pages keep what they have made of an answer, too, and another build may expect something else there. */
  build?: string
  createdAt: number
  expiresAt: number
}

const DAY = 24 * 60 * 60 * 1000
const PURGE_INTERVAL = 5 * 60 * 1000

const ROOM = 'room'
const ROOM_LENGTH = 100_000

/** Keeps fetched values in the window's local storage, so that lists are there at the next start. */
export class LocalStorageCache extends SWRVCache<any> {
  private lastPurge = 0

  constructor(
    private readonly prefix: string,
    private readonly lifetime = 7 * DAY,
  ) {
    super(lifetime)
  }

  override get(key: string): Entry {
    this.schedulePurge()
    const entry = parseEntry(localStorage.getItem(this.prefix + this.serializeKey(key)))
    // Fetched values are replaced, never changed, so nobody needs to observe the thousands of records in them.
    if (entry && typeof entry.data.data === 'object' && entry.data.data) markRaw(entry.data.data)
    return entry as Entry
  }

  override set(key: string, value: FetchState, lifetime = 0) {
    this.schedulePurge()
    const createdAt = Date.now()
    const entry: Entry = { data: value, build: globalThis.pagesBuild, createdAt, expiresAt: createdAt + (lifetime || this.lifetime) }
    const name = this.prefix + this.serializeKey(key)
    const text = JSON.stringify(entry)
    try {
      storeIfRoom(name, text)
    } catch {
      // What was fetched can be fetched again.
      this.purge(() => true)
      try {
        storeIfRoom(name, text)
      } catch (error) {
        localStorage.removeItem(name)
        console.warn(`Too large to keep: ${key}`, error)
      }
    }
  }

  override delete(key: string) {
    this.schedulePurge()
    localStorage.removeItem(this.prefix + key)
  }

  private schedulePurge() {
    const now = Date.now()
    if (now - this.lastPurge < PURGE_INTERVAL) return
    this.lastPurge = now
    requestIdleCallback(() => {
      const count = this.purge(({ createdAt, expiresAt }) => Math.min(expiresAt, createdAt + this.lifetime) < Date.now())
      console.debug(`[LocalStorageCache] Cleaned ${count} expired cache.`)
    })
  }

  /** Removes what cannot be read or is another build's, and the entries that are no longer wanted. */
  private purge(isUnwanted: (entry: Entry) => boolean): number {
    const keys = Object.keys(localStorage).filter((key) => key.startsWith(this.prefix))
    const unwanted = keys.filter((key) => {
      const entry = parseEntry(localStorage.getItem(key))
      return !entry || isUnwanted(entry)
    })
    for (const key of unwanted) localStorage.removeItem(key)
    return unwanted.length
  }
}

/** How much has been stored since there was last seen to be room. */
let unseen = Infinity

/** Fails when the storage is full, or nearly: pages must always be able to keep what the user chooses. */
export function storeIfRoom(name: string, text: string) {
  localStorage.setItem(name, text)
  unseen += name.length + text.length
  // To look takes a hundred times longer than to store what is known of a mod, and there may be a thousand mods.
  if (unseen < ROOM_LENGTH / 2) return
  localStorage.setItem(ROOM, ' '.repeat(ROOM_LENGTH))
  localStorage.removeItem(ROOM)
  unseen = 0
}

function parseEntry(text: string | null): Entry | undefined {
  try {
    const entry: Entry | undefined = text ? JSON.parse(text) : undefined
    if (entry?.build !== globalThis.pagesBuild) return undefined
    // The clock has been set back since. Until it is there again, the entry would pass for fresh.
    if (entry && entry.createdAt > Date.now()) entry.createdAt = -Infinity
    return entry
  } catch {
    return undefined
  }
}
