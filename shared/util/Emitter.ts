type Listener = (...args: any[]) => void

/** Hands events to those who listen, wherever this runs: main process, bridge or page. */
export class Emitter {
  private readonly listeners = new Map<string, { listener: Listener; once: boolean }[]>()

  on(event: string, listener: Listener, once = false): this {
    // Lists are replaced, never changed, so that an event reaches exactly those who listened when it happened.
    this.listeners.set(event, [...(this.listeners.get(event) ?? []), { listener, once }])
    return this
  }

  once(event: string, listener: Listener): this {
    return this.on(event, listener, true)
  }

  removeListener(event: string, listener: Listener): this {
    const entries = this.listeners.get(event) ?? []
    const index = entries.findLastIndex((entry) => entry.listener === listener)
    if (index !== -1) this.listeners.set(event, entries.toSpliced(index, 1))
    return this
  }

  hasListeners(event: string): boolean {
    return !!this.listeners.get(event)?.length
  }

  removeAllListeners() {
    this.listeners.clear()
  }

  emit(event: string, ...args: unknown[]) {
    for (const { listener, once } of this.listeners.get(event) ?? []) {
      if (once) this.removeListener(event, listener)
      try {
        listener(...args)
      } catch (error) {
        // The others must still hear of it; the failure shows up where uncaught ones do.
        void Promise.reject(error)
      }
    }
  }
}
