import type { ServiceChannel, ServiceChannels } from '#shared/bridge/globals'
import { Emitter } from '#shared/util/Emitter'
import type { Connection } from '../connection.ts'
import { createListenable } from './createListenable.ts'
import { StateMirrors, type StateSnapshot } from './StateMirrors.ts'

interface ServiceReply {
  result?: unknown
  error?: { errorMessage?: string }
}

/** Subscribes to an event of a service when the first listener is added. Other events are not sent to this page. */
class ServiceEmitter extends Emitter {
  constructor(private readonly follow: (event: string) => void) {
    super()
  }

  override on(event: string, listener: (...args: any[]) => void, once?: boolean) {
    if (!this.hasListeners(event)) this.follow(event)
    return super.on(event, listener, once)
  }
}

/** Lets a page call services, listen to their events and mirror their states. */
export function createServiceChannels(connection: Connection): ServiceChannels {
  const states = new StateMirrors(connection)
  const listeners = new Map<string, ServiceEmitter>()
  connection.on('service-event', ({ service, event, args }: { service: string; event: string; args: unknown[] }) => {
    const emitter = listeners.get(service)
    if (emitter?.hasListeners(event)) emitter.emit(event, ...args)
    else void connection.invoke('forget-event', service, event)
  })

  async function call(service: string, method: string, args: unknown[]): Promise<unknown> {
    const reply: ServiceReply | undefined = await connection.invoke('service-call', service, method, ...args)
    if (reply?.error) throw describeError(reply.error)
    const result = reply?.result
    return isStateSnapshot(result) ? states.receive(result) : result
  }

  return {
    open(key) {
      if (!listeners.has(key)) listeners.set(key, new ServiceEmitter((event) => void connection.invoke('follow-event', key, event)))
      const channel = createListenable(listeners.get(key)!, {
        key,
        call: (method: string, ...args: unknown[]) => call(key, method, args),
      })
      return channel as ServiceChannel<any, any>
    },
  }
}

function describeError(error: { errorMessage?: string }) {
  const { errorMessage } = error
  if (errorMessage) Object.defineProperty(error, 'toString', { value: () => errorMessage })
  return error
}

function isStateSnapshot(value: unknown): value is StateSnapshot {
  return typeof value === 'object' && value !== null && '__state__' in value
}
