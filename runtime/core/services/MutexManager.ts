import { EventEmitter } from 'node:events'
import { Mutex } from 'async-mutex'

/** Locks for files that several services use, by key. Emits "wait" when a caller has to wait for a lock. */
export class MutexManager extends EventEmitter<{ wait: [] }> {
  /** Keys of the locks that callers wait for, once for each caller. */
  readonly awaited: string[] = []
  private readonly all = new Map<string, Mutex>()

  of(key: string): Mutex {
    let mutex = this.all.get(key)
    if (!mutex) this.all.set(key, (mutex = new Mutex()))
    return mutex
  }

  /** Runs the work with all these locks. They are requested at the same time: one after another could deadlock. */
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
