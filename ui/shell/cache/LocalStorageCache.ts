import { SWRVCache } from 'swrv'
import { markRaw } from 'vue'

export interface FetchState<Data = any> {
  data?: Data
  error?: unknown
  isValidating: boolean
}

declare global {
  /** Id of this build of the launcher's pages. The bundler replaces this name by the id. */
  var pagesBuild: string | undefined
}

interface Entry {
  data: FetchState
  /** Id of the build that stored the entry. Other builds ignore the entry, as they may process the fetched data in another way. */
  build?: string
  createdAt: number
  expiresAt: number
}

const DAY = 24 * 60 * 60 * 1000
const PURGE_INTERVAL = 5 * 60 * 1000

const ROOM = 'room'
const ROOM_LENGTH = 100_000

/** Keeps fetched values in the window's local storage, so that lists appear at once after the next start. */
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
    // Fetched values are replaced, never changed, so Vue does not need to observe the thousands of records in them.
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
      // The storage is full. All cached values can be fetched again, so they are removed.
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

  /** Removes all entries that are unwanted, unreadable or from another build. Returns their number. */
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

/** Number of characters stored since the last check for free space. */
let unseen = Infinity

/** Stores a text. Throws if the storage is full or nearly full, as the user's own choices must always fit. */
export function storeIfRoom(name: string, text: string) {
  localStorage.setItem(name, text)
  unseen += name.length + text.length
  // Check for free space only now and then: it takes a hundred times longer than storing the data of one mod, and there may be a thousand.
  if (unseen < ROOM_LENGTH / 2) return
  localStorage.setItem(ROOM, ' '.repeat(ROOM_LENGTH))
  localStorage.removeItem(ROOM)
  unseen = 0
}

function parseEntry(text: string | null): Entry | undefined {
  try {
    const entry: Entry | undefined = text ? JSON.parse(text) : undefined
    if (entry?.build !== globalThis.pagesBuild) return undefined
    // The entry was stored later than now, as the clock has been set back. It must not count as fresh until that time comes again.
    if (entry && entry.createdAt > Date.now()) entry.createdAt = -Infinity
    return entry
  } catch {
    return undefined
  }
}
