import { EventEmitter } from 'node:events'
import { Mutex } from 'async-mutex'

/** The locks of files that several services touch, one for each key text. "wait" tells that somebody has to wait for one. */
export class MutexManager extends EventEmitter<{ wait: [] }> {
  /** The keys of the locks that are waited for, once for each who waits. */
  readonly awaited: string[] = []
  private readonly all = new Map<string, Mutex>()

  of(key: string): Mutex {
    let mutex = this.all.get(key)
    if (!mutex) this.all.set(key, (mutex = new Mutex()))
    return mutex
  }

  /** Runs the work while it holds all of these locks. They are asked for in one step: one after another could deadlock. */
  async runExclusive<Result>(keys: string[], work: () => Promise<Result>): Promise<Result> {
    const held = keys.filter((key) => this.of(key).isLocked())
    this.awaited.push(...held)
    if (held.length > 0) this.emit('wait')
    const releases = await Promise.all(keys.map((key) => this.of(key).acquire())).finally(() => {
      for (const key of held) this.awaited.splice(this.awaited.indexOf(key), 1)
    })
    try {
      return await work()
    } finally {
      for (const release of releases) release()
    }
  }
}
