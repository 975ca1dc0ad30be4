/*
 * Tests the tray on Linux against a D-Bus daemon started for each test, with the test in the role
 * of the desktop. The daemon's address goes into the environment, so that `createTray`, which
 * opens its own connection, meets the panel on this bus. Registration gives the icon's path, the
 * icon gives the menu's, and the menu leads back to `onClick`.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { Message, sessionBus, type MessageBus } from '@jellybrick/dbus-next'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hasLinuxDesktop } from '#tests/support/conditions'
import { BusInterface, method } from './BusInterface.ts'
import { createTray } from './createTray.ts'

/** Plays the desktop's panel: it gets the registrations of icons and reads their properties. */
class Watcher extends BusInterface {
  readonly paths: string[] = []

  constructor() {
    super('org.kde.StatusNotifierWatcher')
  }

  @method({ inSignature: 's' }) RegisterStatusNotifierItem(path: string) {
    this.paths.push(path)
  }
}

let daemon: ChildProcess
let panel: MessageBus
const address = process.env.DBUS_SESSION_BUS_ADDRESS

beforeEach(async () => {
  daemon = spawn('dbus-daemon', ['--session', '--nofork', '--print-address'], { stdio: ['ignore', 'pipe', 'ignore'] })
  const [line] = await once(daemon.stdout!, 'data')
  process.env.DBUS_SESSION_BUS_ADDRESS = String(line).trim()
  panel = sessionBus()
})

afterEach(() => {
  panel.disconnect()
  daemon.kill()
  process.env.DBUS_SESSION_BUS_ADDRESS = address
})

const options = { icon: '/icons/tray.png', tooltip: 'Launcher' }

test.runIf(hasLinuxDesktop)('a desktop without a place for tray icons gets none', async () => {
  // Nobody owns the watcher's name here, so the registration call fails and `createStatusNotifier`
  // returns `undefined`.
  expect(await createTray({ ...options, menu: [] })).toBeUndefined()
})

test.runIf(hasLinuxDesktop)('the desktop shows the menu, hears of its changes, and a click reaches the entry', async () => {
  const watcher = new Watcher()
  // The watcher has to be in place before `createTray` runs, as the icon registers only once and
  // gives up on failure.
  panel.export('/StatusNotifierWatcher', watcher)
  await panel.requestName('org.kde.StatusNotifierWatcher')
  const onClick = vi.fn()
  const tray = await createTray({ ...options, menu: [{ label: 'Show', onClick() {} }, 'separator', { label: 'Quit', enabled: false, onClick }] })

  const reply = await panel.call(new Message({ destination: 'org.freedesktop.DBus', path: '/', interface: 'org.freedesktop.DBus', member: 'ListNames' }))
  // `paths` holds no sender, so the last unique name in the list, one that begins with a colon, is
  // taken for the icon's connection.
  const icon = (reply!.body[0] as string[]).filter((name) => name.startsWith(':')).at(-1)!
  const item = await panel.getProxyObject(icon, watcher.paths[0])
  const properties = item.getInterface('org.freedesktop.DBus.Properties') as any
  expect((await properties.Get('org.kde.StatusNotifierItem', 'IconName')).value).toBe('/icons/tray.png')

  const { value: menuPath } = await properties.Get('org.kde.StatusNotifierItem', 'Menu')
  const menu = (await panel.getProxyObject(icon, menuPath)).getInterface('com.canonical.dbusmenu') as any
  const [, [, , entries]] = await menu.GetLayout(0, -1, [])
  // A separator has neither label nor `enabled`, which gives `['separator', undefined]`. "Show"
  // leaves `enabled` out and is reported as `true`.
  const shown = entries.map(({ value: [, { label, type, enabled }] }: any) => [label?.value ?? type.value, enabled?.value])
  expect(shown).toEqual([
    ['Show', true],
    ['separator', undefined],
    ['Quit', false],
  ])

  const updated = once(menu, 'LayoutUpdated')
  tray!.update({ menu: [{ label: 'Beenden', onClick }] })
  await updated
  const [, [, , [entry]]] = await menu.GetLayout(0, -1, [])
  expect(entry.value[1].label.value).toBe('Beenden')
  // Ids count from 1, so this reaches `menu[0]`, the new entry. The reply comes after `onClick`
  // has run.
  await menu.Event(1, 'clicked', entry.value[1].label, 0)
  expect(onClick).toHaveBeenCalledOnce()
  tray!.destroy()
})
