import type { Tray, TrayOptions } from '../DesktopHost.ts'

export async function createTray(_options: TrayOptions): Promise<Tray | undefined> {
  return undefined
}
