import { EventEmitter } from 'node:events'
import { parse, stringify } from 'devalue'
import { vi } from 'vitest'

const copy = <Value>(value: Value): Value => parse(stringify(value))

type Methods = Record<string, (...args: any[]) => unknown>

/** Lets page code run without a page: its services, by their keys, are these objects. They get and give copies. */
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

  /** Tells the page of an event of a service. */
  return { emit: (key: string, event: string, payload?: unknown) => void events.get(key)?.emit(event, copy(payload)) }
}
