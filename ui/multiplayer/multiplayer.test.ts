/*
 * Tests the multiplayer helpers for announced ports, sharing notices, file selection, leaving mods
 * and replaced worlds. The first two tests run composables outside a component, so they create an
 * effect scope, stub the browser globals that the code reads, and drive it through emitters. The
 * others call plain functions with small lists of paths.
 */
import { computed, createApp, effectScope, nextTick, reactive, ref, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import type { PeerPort } from '#shared/services/PeerService'
import { PeerState, type PeerConnection } from '#shared/state/PeerState'
import type { SharedState } from '#shared/state/StateClass'
import { Emitter } from '#shared/util/Emitter'
import { kShowingDialog, type ShowingDialogState } from '../shell/dialogs/useShowingDialogState.ts'
import { kNotificationQueue, useNotificationQueue } from '../shell/notifications/useNotifier.ts'
import { findLeavingMods } from './findLeavingMods.ts'
import { findReplacedWorlds } from './findReplacedWorlds.ts'
import { keepSelection } from './keepSelection.ts'
import { useOtherExposedPorts } from './useOtherExposedPorts.ts'
import { useSharingNotice } from './useSharingNotice.ts'

// Translations return only their `name` parameter, so the body of a notice is just the player's
// name.
vi.mock('vue-i18n', () => ({ useI18n: () => ({ t: (_key: string, { name }: { name?: string } = {}) => name }) }))

test("a friend's game stands once in the list for as long as it is announced", () => {
  vi.useFakeTimers()
  const multiplayer = new Emitter()
  // Has to precede the composable, which reads `window.multiplayer` as soon as it is called.
  vi.stubGlobal('window', { multiplayer })
  const connections = ref([{ id: 'connection-of-alice', userInfo: { name: 'Alice' } }] as PeerConnection[])
  const scope = effectScope()
  const ports = scope.run(() => useOtherExposedPorts(connections))!

  const announce = (port: number, session: string) => multiplayer.emit('lan', { port, session } satisfies PeerPort)
  announce(25565, 'connection-of-alice')
  announce(25566, 'somebody')
  // Alice's port is announced again every 1.5 seconds, so its age never reaches 4 seconds. The
  // other one is announced only at 0 and is dropped by the check at 4 seconds, during the third
  // turn. Its session has no connection, hence the first six characters of the id as the name.
  for (let turn = 0; turn < 4; turn++) {
    vi.advanceTimersByTime(1500)
    announce(25565, 'connection-of-alice')
    if (turn === 0)
      expect(ports.value).toEqual([
        { port: 25565, user: 'Alice' },
        { port: 25566, user: 'somebo' },
      ])
  }
  expect(ports.value).toEqual([{ port: 25565, user: 'Alice' }])
  // The last announcement was at 6 seconds, so the check at 10 seconds removes Alice's port.
  vi.advanceTimersByTime(5000)
  expect(ports.value).toEqual([])
  scope.stop()
})

test('friends who share at the same moment are both announced, each for as long as they share the same', async () => {
  // With the focus, a notice is shown at once instead of being held back until the window is
  // focused.
  vi.stubGlobal('document', { hasFocus: () => true })
  const heard = new Emitter()
  const record = reactive(new PeerState())
  record.connections = ['Alice', 'Bob'].map((name) => ({ id: name, userInfo: { name } }) as PeerConnection)
  // Emits the event before it updates the record. A notice compares its manifest with the record,
  // so it is judged only after both steps.
  const share = (id: string, manifest?: object) => {
    const payload = { id, manifest: manifest as PeerConnection['sharing'] }
    heard.emit('connectionShareManifest', payload)
    record.connectionShareManifest(payload)
  }
  const app = createApp({})
  const queue = useNotificationQueue()
  app.provide(kNotificationQueue, queue)
  const current = shallowRef<ShowingDialogState['current']['value']>({ dialog: '' })
  app.provide(kShowingDialog, { current, isOccupied: computed(() => false), change: () => {}, endWithWindow: () => {} })
  const state = shallowRef<SharedState<PeerState>>()
  const scope = effectScope()
  scope.run(() => app.runWithContext(() => useSharingNotice(state)))
  state.value = Object.assign(record, { subscribe: heard.on.bind(heard), unsubscribe: heard.removeListener.bind(heard) }) as never
  // The watcher that subscribes to the state runs in the next tick. Anything shared before that
  // would go unheard.
  await nextTick()

  const listNotices = () => queue.map(({ body, isLasting, isOutdated }) => [body, isLasting && !isOutdated!()])
  share('Alice', { name: 'Castle' })
  share('Bob', { name: 'Island' })
  expect(listNotices()).toEqual([
    ['Alice', true],
    ['Bob', true],
  ])
  // An empty manifest adds no notice but makes Alice's old one outdated. Bob shares an equal but
  // new object, and since manifests are compared by identity, his first notice expires and a
  // second one appears.
  share('Alice')
  share('Bob', { name: 'Island' })
  expect(listNotices()).toEqual([
    ['Alice', false],
    ['Bob', false],
    ['Bob', true],
  ])
  current.value = { dialog: 'add-instance-dialog', parameter: { format: 'peer', connection: 'Bob' } }
  // Lets the watcher see the dialog while it is open. Without this tick, it would be closed again
  // before Bob's instance counts as opened.
  await nextTick()
  current.value = { dialog: '' }
  expect(listNotices().at(-1)).toEqual(['Bob', false])
  scope.stop()
})

test('what was shared last is chosen again, with the new versions of mods', () => {
  const choice = { paths: ['mods/a-1.jar', 'config/a', 'config/b', 'options.txt'], selected: ['mods/a-1.jar', 'config/a', 'options.txt'] }
  // If only some mods were selected, new ones are not, and disabled ones stay selected.
  const some = { paths: ['mods/a.jar', 'mods/b.jar'], selected: ['mods/a.jar'] }
  expect(keepSelection(some, ['mods/a.jar.disabled', 'mods/b.jar.disabled', 'mods/c.jar'])).toEqual(['mods/a.jar.disabled'])
  // All known files of "mods/" were selected, so the new version is, too. "config/b" was not, so
  // "config/c" stays out. "saves/" was unknown, and "new.txt" is in no folder.
  const present = ['mods/a-2.jar', 'config/a', 'config/b', 'config/c', 'saves/d', 'options.txt', 'new.txt']
  expect(keepSelection(choice, present)).toEqual(['mods/a-2.jar', 'config/a', 'options.txt'])
})

test("a friend's worlds and settings are not chosen again once the player has them", () => {
  const paths = ['saves/Castle/level.dat', 'saves/Cave/level.dat', 'options.txt']
  const others = ['saves/Cave/level.dat', 'saves/Castle 2/level.dat']
  // "saves/castle" covers "saves/Castle/level.dat" despite the case, but not "saves/Castle 2", as
  // whole folder names are compared.
  expect(keepSelection({ paths, selected: paths }, [...paths, 'saves/Castle 2/level.dat'], ['saves/castle', 'options.txt'])).toEqual(others)
})

test('of the mods that an installation removes, those leave the game that get no other version', () => {
  const update = (path: string, operation: InstanceFileUpdate['operation'], mod: number): InstanceFileUpdate => ({ file: { path, hashes: {} }, operation, mod })
  const updates = [update('mods/a-1.jar', 'backup-remove', 0), update('mods/a-2.jar', 'add', 0), update('mods/b.jar', 'backup-remove', 1)]
  // Mod 0 is also added, so it stays. Mod 1 is only removed, and "backup-add" does not count as a
  // removal.
  expect(findLeavingMods([...updates, update('options.txt', 'backup-add', 2)])).toEqual(['b.jar'])
})

test("a friend's world replaces the one with its name, and single files replace none", () => {
  const files = ['saves/new world/level.dat', 'saves/Castle/icon.png', 'mods/a.jar']
  expect(findReplacedWorlds(['New World', 'Castle', 'Cave'], files)).toEqual(['New World'])
})
