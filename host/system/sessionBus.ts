import type { EventEmitter } from 'node:events'
import type { MessageBus } from '@jellybrick/dbus-next'

/** Timeout for the connection to the bus, in ms. */
const PATIENCE = 5000

let shared: Promise<MessageBus | undefined> | undefined

/** The user's D-Bus, over which Linux programs talk to the desktop. Undefined on systems without it. */
export function getSessionBus(): Promise<MessageBus | undefined> {
  return (shared ??= connectToSessionBus())
}

/** Opens a separate connection to the D-Bus: the desktop removes a tray icon when its connection ends. */
export async function connectToSessionBus(): Promise<MessageBus | undefined> {
  if (process.platform !== 'linux' || !process.env.DBUS_SESSION_BUS_ADDRESS) return undefined
  const { sessionBus } = await import('@jellybrick/dbus-next')
  return new Promise((resolve) => {
    const bus = sessionBus()
    bus.once('connect', () => resolve(bus))
    // Errors of the D-Bus are ignored: they cost no more than an icon.
    const emitter: EventEmitter = bus
    emitter.on('error', () => resolve(undefined))
    setTimeout(() => resolve(undefined), PATIENCE).unref()
  })
}
