import type { Emitter } from '#shared/util/Emitter'

type Listener = (...args: any[]) => void

/** Adds methods for event listeners to an object of a page. Their calls can be chained. */
export function createListenable<Members extends object>(emitter: Emitter, members: Members) {
  const listenable = {
    ...members,
    on(event: string, listener: Listener) {
      emitter.on(event, listener)
      return listenable
    },
    once(event: string, listener: Listener) {
      emitter.once(event, listener)
      return listenable
    },
    removeListener(event: string, listener: Listener) {
      emitter.removeListener(event, listener)
      return listenable
    },
  }
  return listenable
}
