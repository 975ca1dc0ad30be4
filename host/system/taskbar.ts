import { getSessionBus } from './sessionBus.ts'

/**
 * Shows how far the program's work is on its entry of the taskbar or dock.
 * @param windowClass the name by which the desktop knows the program
 * @param progress a part of 1; below 0 there is nothing to show
 */
export async function setTaskbarProgress(windowClass: string, progress: number) {
  const bus = await getSessionBus()
  if (!bus) return
  const { Message, Variant } = await import('@jellybrick/dbus-next')
  const state = { progress: new Variant('d', Math.max(progress, 0)), 'progress-visible': new Variant('b', progress >= 0) }
  const body = [`application://${windowClass}.desktop`, state]
  bus.send(Message.newSignal('/com/canonical/unity/launcherentry/1', 'com.canonical.Unity.LauncherEntry', 'Update', 'sa{sv}', body))
}
