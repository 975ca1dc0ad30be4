import { readFile } from 'node:fs/promises'
import pngToIco from 'png-to-ico'
import SysTray, { type Menu, type MenuItem } from 'systray2'
import type { Tray, TrayOptions } from '../DesktopHost.ts'

/** The icon in the notification area of Windows, or in the menu bar of macOS, held by a small program of its own. */
export async function createSystemTray(options: TrayOptions): Promise<Tray | undefined> {
  let current = options
  const items = options.menu.map((): MenuItem => ({ title: '', tooltip: '' }))

  async function getMenu(): Promise<Menu> {
    current.menu.forEach((entry, index) => {
      // The program knows the entries by these very records.
      Object.assign(items[index], entry === 'separator' ? SysTray.separator : { title: entry.label, enabled: entry.enabled ?? true })
    })
    const picture = await readFile(current.icon)
    const icon = (process.platform === 'win32' ? await pngToIco(picture) : picture).toString('base64')
    return { icon, title: '', tooltip: current.tooltip, items }
  }

  const tray = new SysTray({ menu: await getMenu() })
  try {
    await tray.ready()
  } catch {
    return undefined
  }
  void tray.onClick(({ item }) => {
    const entry = current.menu[items.indexOf(item)]
    if (entry !== 'separator') entry.onClick()
  })
  return {
    async update(changes) {
      current = { ...current, ...changes }
      await tray.sendAction({ type: 'update-menu', menu: await getMenu() })
    },
    destroy() {
      void tray.kill(false)
    },
  }
}
