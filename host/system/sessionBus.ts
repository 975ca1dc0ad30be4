import type { EventEmitter } from 'node:events'
import type { MessageBus } from '@jellybrick/dbus-next'

/** How long the bus may take to answer, in milliseconds. */
const PATIENCE = 5000

let shared: Promise<MessageBus | undefined> | undefined

/** The bus through which Linux desktops offer what they have; nothing on systems without one. */
export function getSessionBus(): Promise<MessageBus | undefined> {
  return (shared ??= connectToSessionBus())
}

/** A connection of its own, for what must vanish from the desktop when the connection ends. */
export async function connectToSessionBus(): Promise<MessageBus | undefined> {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return undefined
  const { sessionBus } = await import('@jellybrick/dbus-next')
  return new Promise((resolve) => {
    const bus = sessionBus()
    bus.once('connect', () => resolve(bus))
    // Nothing that the launcher says over the bus is worth more than a missing icon.
    const emitter: EventEmitter = bus
    emitter.on('error', () => resolve(undefined))
    setTimeout(() => resolve(undefined), PATIENCE).unref()
  })
}
