import { Mutex } from 'async-mutex'

/** The locks of files that several services touch, one for each key text. */
export class MutexManager {
  private readonly all = new Map<string, Mutex>()

  of(key: string): Mutex {
    let mutex = this.all.get(key)
    if (!mutex) this.all.set(key, (mutex = new Mutex()))
    return mutex
  }

  /** Runs the work while it holds all of these locks. They are asked for in one step: one after another could deadlock. */
  async runExclusive<Result>(keys: string[], work: () => Promise<Result>): Promise<Result> {
    const releases = await Promise.all(keys.map((key) => this.of(key).acquire()))
    try {
      return await work()
    } finally {
      for (const release of releases) release()
    }
  }
}
