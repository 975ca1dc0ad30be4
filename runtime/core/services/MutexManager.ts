import { Mutex } from 'async-mutex'

/** The locks of files that several services touch, one for each key text. */
export class MutexManager {
  private readonly all = new Map<string, Mutex>()

  of(key: string): Mutex {
    let mutex = this.all.get(key)
    if (!mutex) this.all.set(key, (mutex = new Mutex()))
    return mutex
  }
}
