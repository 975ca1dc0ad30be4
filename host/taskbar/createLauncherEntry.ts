/*
 * Turns each call into one `Update` signal on the session bus, naming the launcher by its desktop
 * file. Nobody answers a signal, so callers do not wait, and without a bus nothing happens.
 */
import { getSessionBus } from '../system/sessionBus.ts'
import type { Taskbar } from './Taskbar.ts'

/** Linux docks get the progress and the request for attention as D-Bus signals. */
export function createLauncherEntry(windowClass: string): Taskbar {
  const send = async (changes: Record<string, [signature: string, value: unknown]>) => {
    const bus = await getSessionBus()
    if (!bus) return
    const { Message, Variant } = await import('@jellybrick/dbus-next')
    // The signature `a{sv}` demands a variant for each value, so `['b', true]` becomes a boolean
    // variant.
    const state = Object.fromEntries(Object.entries(changes).map(([name, [signature, value]]) => [name, new Variant(signature, value)]))
    const body = [`application://${windowClass}.desktop`, state]
    bus.send(Message.newSignal('/com/canonical/unity/launcherentry/1', 'com.canonical.Unity.LauncherEntry', 'Update', 'sa{sv}', body))
  }
  return {
    // 0.4 shows the bar at 0.4, while -1 sends 0 and hides it.
    setProgress: (progress) => void send({ progress: ['d', Math.max(progress, 0)], 'progress-visible': ['b', progress >= 0] }),
    flash: (on) => void send({ urgent: ['b', on] }),
  }
}
