import { onScopeDispose } from 'vue'
import type { ServiceChannel } from '#shared/bridge/globals'
import type { ServiceKey } from '#shared/services/ServiceKey'

type AnyMethods = Record<string, (...args: any[]) => Promise<any>>

/** A service, as pages see it: its events, and its methods, which can be destructured. */
type Service<Methods, Events> = (unknown extends Methods ? AnyMethods : Methods) & Pick<ServiceChannel<Methods, Events>, 'on' | 'once' | 'removeListener'>

/**
 * Returns a service of the main process. Its arguments and results are copies; for a shared state, see `useSharedState`. Listeners that a
 * component adds during its setup are removed with the component.
 */
export function useService<Methods, Events>(key: ServiceKey<Methods, Events>): Service<Methods, Events> {
  const channel: ServiceChannel = window.serviceChannels.open(key)

  async function call(method: string, args: unknown[]) {
    try {
      return await channel.call(method, ...args)
    } catch (error) {
      // Tells the handlers of unhandled errors which service has failed.
      throw typeof error === 'object' && error ? Object.assign(error, { serviceName: key }) : error
    }
  }

  const listen = (operation: 'on' | 'once') => (event: string, listener: (...args: any[]) => void) => {
    channel[operation](event, listener)
    onScopeDispose(() => channel.removeListener(event, listener), true)
  }
  const events: Record<string, unknown> = {
    on: listen('on'),
    once: listen('once'),
    removeListener: (event: string, listener: () => void) => void channel.removeListener(event, listener),
    // Without this, `await service` would call a method "then" of the service.
    then: undefined,
  }
  return new Proxy(events, {
    get: (_, name) => (name in events || typeof name === 'symbol' ? events[name as string] : (...args: unknown[]) => call(name, args)),
  }) as Service<Methods, Events>
}
