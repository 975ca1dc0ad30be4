import type { Emitter } from '../util/Emitter.ts'

/** What a state can do besides carrying data: mutations by name, and asking for a fresh look at what it stands for. */
interface StateOperations {
  mutations: Record<string, (payload: any) => void>
  revalidate(): Promise<void> | void
}

/**
 * Makes a `SharedState` of a record. Listeners hear a mutation by its name, and all mutations under "*".
 * The operations are not enumerable: whoever copies the state copies its data alone.
 */
export function defineStateOperations(state: object, listeners: Emitter, { mutations, revalidate }: StateOperations) {
  const listen = (operation: 'on' | 'removeListener') => (name: string, listener: () => void) => {
    listeners[operation](name, listener)
    return state
  }
  const operations = {
    ...mutations,
    subscribe: listen('on'),
    unsubscribe: listen('removeListener'),
    subscribeAll: (listener: () => void) => listen('on')('*', listener),
    unsubscribeAll: (listener: () => void) => listen('removeListener')('*', listener),
    revalidate,
  }
  for (const [name, value] of Object.entries(operations)) Object.defineProperty(state, name, { value, configurable: true })
}
