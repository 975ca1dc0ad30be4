import { Message, Variant, type MessageBus } from '@jellybrick/dbus-next'
import type { Tray, TrayOptions } from '../DesktopHost.ts'
import { BusInterface, method, property, signal } from './BusInterface.ts'

const ICON_PATH = '/StatusNotifierItem'
const MENU_PATH = '/StatusNotifierItem/Menu'

type Properties = Record<string, Variant>
type MenuLayout = [id: number, properties: Properties, children: Variant<MenuLayout>[]]

/** The tray icon, in the form that Linux desktops read over D-Bus. */
class Icon extends BusInterface {
  constructor(public options: TrayOptions) {
    super('org.kde.StatusNotifierItem')
  }

  @property({ signature: 's', access: 'read' }) Category = 'ApplicationStatus'
  @property({ signature: 's', access: 'read' }) Status = 'Active'
  @property({ signature: 'o', access: 'read' }) Menu = MENU_PATH
  /** Tells the desktop that a click on the icon opens the menu. */
  @property({ signature: 'b', access: 'read' }) ItemIsMenu = true

  @property({ signature: 's', access: 'read' }) get Id() {
    return this.options.tooltip
  }

  @property({ signature: 's', access: 'read' }) get Title() {
    return this.options.tooltip
  }

  @property({ signature: 's', access: 'read' }) get IconName() {
    return this.options.icon
  }

  @property({ signature: '(sa(iiay)ss)', access: 'read' }) get ToolTip() {
    return ['', [], this.options.tooltip, '']
  }

  @signal({ signature: '' }) NewIcon() {}
  @signal({ signature: '' }) NewTitle() {}
  @signal({ signature: '' }) NewToolTip() {}
}

/** The icon's menu. The desktop draws it. */
class Menu extends BusInterface {
  private revision = 1

  constructor(public options: TrayOptions) {
    super('com.canonical.dbusmenu')
  }

  @property({ signature: 'u', access: 'read' }) Version = 3
  @property({ signature: 's', access: 'read' }) Status = 'normal'

  @method({ inSignature: 'iias', outSignature: 'u(ia{sv}av)' }) GetLayout(): [number, MenuLayout] {
    const children = this.options.menu.map((_entry, index): MenuLayout => [index + 1, this.getProperties(index + 1), []])
    return [this.revision, [0, this.getProperties(0), children.map((child) => new Variant('(ia{sv}av)', child))]]
  }

  @method({ inSignature: 'aias', outSignature: 'a(ia{sv})' }) GetGroupProperties(ids: number[]): [number, Properties][] {
    return ids.map((id) => [id, this.getProperties(id)])
  }

  @method({ inSignature: 'i', outSignature: 'b' }) AboutToShow() {
    return false
  }

  @method({ inSignature: 'isvu' }) Event(id: number, event: string) {
    const entry = this.options.menu[id - 1]
    if (event === 'clicked' && entry && entry !== 'separator') entry.onClick()
  }

  @signal({ signature: 'ui' }) LayoutUpdated() {
    return [++this.revision, 0]
  }

  /**
   * What the desktop shows of an entry in the icon's menu.
   * @param id index of the entry, counted from 1; 0 is the menu itself
   */
  private getProperties(id: number): Properties {
    const entry = this.options.menu[id - 1]
    if (!entry) return { 'children-display': new Variant('s', 'submenu') }
    if (entry === 'separator') return { type: new Variant('s', 'separator') }
    // A single underscore marks the next letter as a keyboard shortcut.
    return { label: new Variant('s', entry.label.replaceAll('_', '__')), enabled: new Variant('b', entry.enabled ?? true) }
  }
}

/**
 * Shows a tray icon on a Linux desktop.
 * @param bus separate connection for this icon: the desktop removes the icon when the connection ends
 */
export async function createStatusNotifier(bus: MessageBus, options: TrayOptions): Promise<Tray | undefined> {
  const icon = new Icon(options)
  const menu = new Menu(options)
  bus.export(ICON_PATH, icon)
  bus.export(MENU_PATH, menu)

  const name = 'org.kde.StatusNotifierWatcher'
  const member = 'RegisterStatusNotifierItem'
  const registration = new Message({ destination: name, path: '/StatusNotifierWatcher', interface: name, member, signature: 's', body: [ICON_PATH] })
  try {
    await bus.call(registration)
  } catch {
    // Without the D-Bus service for tray icons, the desktop has no tray.
    bus.disconnect()
    return undefined
  }
  return {
    update(changes) {
      icon.options = menu.options = { ...icon.options, ...changes }
      icon.NewIcon()
      icon.NewTitle()
      icon.NewToolTip()
      menu.LayoutUpdated()
    },
    destroy: () => bus.disconnect(),
  }
}
