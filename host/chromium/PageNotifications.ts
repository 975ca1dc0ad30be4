import { readFile } from 'node:fs/promises'
import type { NotificationOptions } from '../DesktopHost.ts'
import type { ChromiumWindow } from './ChromiumWindow.ts'

/** Shows desktop notifications through a page, as browsers can show them on every system. */
export class PageNotifications {
  private lastId = 0
  private readonly clicks = new Map<number, () => void>()

  add(window: ChromiumWindow) {
    window.page.on('notification-click', ({ id }) => {
      this.clicks.get(id)?.()
      this.clicks.delete(id)
    })
  }

  async show(window: ChromiumWindow, { title, body, icon, onClick }: NotificationOptions) {
    const id = ++this.lastId
    if (onClick) this.clicks.set(id, onClick)
    const picture = icon && `data:;base64,${await readFile(icon, 'base64')}`
    await window.page.call('notify', id, title, { body, icon: picture })
  }
}
