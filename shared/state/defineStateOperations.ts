import type { Emitter } from '../util/Emitter.ts'

/** Methods of a shared state: its mutations by name, and `revalidate`, which reads the state's source again. */
interface StateOperations {
  mutations: Record<string, (payload: any) => void>
  revalidate(): Promise<void> | void
}

/**
 * Turns an object into a `SharedState`. Listeners get a mutation by its name, or all mutations with "*". The methods are not
 * enumerable, so that copying the state copies only its data.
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
