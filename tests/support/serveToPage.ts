import { EventEmitter } from 'node:events'
import { parse, stringify } from 'devalue'
import { vi } from 'vitest'

const copy = <Value>(value: Value): Value => parse(stringify(value))

type Methods = Record<string, (...args: any[]) => unknown>

/** Lets tests run the code of pages without a browser. `services` are stand-ins for the launcher's services, by key. */
export function serveToPage(services: Record<string, Methods>, globals: object = {}) {
  const events = new Map<string, EventEmitter>()
  const open = (key: string) => {
    const emitter = events.get(key) ?? new EventEmitter()
    events.set(key, emitter)
    return Object.assign(emitter, {
      key,
      call: async (method: string, ...args: unknown[]) => copy(await services[key]![method]!(...copy(args))),
    })
  }
  vi.stubGlobal('window', Object.assign(new EventTarget(), { serviceChannels: { open } }, globals))
  vi.stubGlobal('document', new EventTarget())

  /** Sends an event of a stand-in service to the page's code. */
  return { emit: (key: string, event: string, payload?: unknown) => void events.get(key)?.emit(event, copy(payload)) }
}
