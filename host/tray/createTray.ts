import type { Tray, TrayOptions } from '../DesktopHost.ts'
import { connectToSessionBus } from '../system/sessionBus.ts'

/** Shows an icon in the desktop's tray. Resolves with nothing if the desktop has none. */
export async function createTray(options: TrayOptions): Promise<Tray | undefined> {
  if (process.platform !== 'linux') {
    const { createSystemTray } = await import('./createSystemTray.ts')
    return createSystemTray(options)
  }
  const bus = await connectToSessionBus()
  if (!bus) return undefined
  const { createStatusNotifier } = await import('./createStatusNotifier.ts')
  return createStatusNotifier(bus, options)
}
