type Listener = (...args: any[]) => void

/** An event emitter that works in Node, in preload scripts and in pages. */
export class Emitter {
  private readonly listeners = new Map<string, { listener: Listener; once: boolean }[]>()

  on(event: string, listener: Listener, once = false): this {
    // Arrays are replaced, not changed, so that adding or removing a listener does not affect an event that is being emitted.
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
        // An error of one listener must not keep the others from being called. The rejection reports it like an uncaught one.
        void Promise.reject(error)
      }
    }
  }
}
