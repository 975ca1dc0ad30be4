/*
 * Tests the dialog composables without mounting a component. Each simulated window is an effect
 * scope with its own app and its own showing-dialog state, and the windows reach each other
 * through BroadcastChannel, as real ones do. Messages, watchers and waiting dialogs act only after
 * the current code has run, so the tests let time pass before they read the state.
 */
import { createApp, effectScope, nextTick, type EffectScope } from 'vue'
import { afterEach, expect, test, vi } from 'vitest'
import { useDialog } from './useDialog.ts'
import { useDialogFor } from './useDialogFor.ts'
import { useQueuedDialog } from './useQueuedDialog.ts'
import { kShowingDialog, useShowingDialogState } from './useShowingDialogState.ts'

const scopes: EffectScope[] = []
// Stopping a scope closes its channel. Otherwise windows of an earlier test would still receive
// messages and answer the questions of later ones.
afterEach(() => scopes.forEach((scope) => scope.stop()))

/** Simulates a window whose components can use dialogs. */
function openWindow(name?: string) {
  const scope = effectScope()
  scopes.push(scope)
  const app = createApp({})
  const state = scope.run(() => useShowingDialogState(name))!
  app.provide(kShowingDialog, state)
  // The app context lets `injection` find this window's state, and the scope owns the watchers
  // created in `use`.
  const run = <Result>(use: () => Result) => scope.run(() => app.runWithContext(use))!
  return { state, run, use: ((...args) => run(() => useDialog(...args))) as typeof useDialog }
}
const settle = () => new Promise((resolve) => setTimeout(resolve, 50))

test('one dialog is shown at a time, and each hears when it comes and goes', async () => {
  const { use } = openWindow()
  const onShow = vi.fn()
  const onHide = vi.fn()
  const log = use('log', undefined, onHide)
  const remove = use('delete-instance', onShow)
  log.show()
  // Lets the watcher see `log` as shown. If it were replaced within the same tick, the watcher
  // would find no change and `onHide` would not be called.
  await nextTick()
  remove.show({ name: 'A', path: '/a' })
  // Ignored, as the dialog is already shown: the parameter stays that of A.
  remove.show({ name: 'B', path: '/b' })
  await nextTick()

  expect([log.isShown.value, remove.parameter.value]).toEqual([false, { name: 'A', path: '/a' }])
  expect([onHide.mock.calls.length, onShow.mock.calls]).toEqual([1, [[{ name: 'A', path: '/a' }]]])

  // Has no effect, as `log` is no longer the current dialog.
  log.hide()
  expect(remove.isShown.value).toBe(true)
  remove.isShown.value = false
  expect([remove.isShown.value, remove.parameter.value]).toEqual([false, undefined])
})

test('dialogs that nobody has asked for come one after the other, once the user has closed theirs', async () => {
  const { state, run, use } = openWindow()
  const own = use('export')
  own.show('/a')
  void run(() => useQueuedDialog('launch-blocked'))()
  void run(() => useQueuedDialog('update-startup'))()
  await settle()
  expect(state.current.value.dialog).toBe('export')
  // Wakes both waiting dialogs. The first one shows itself, and the second finds the place taken
  // when it checks again, so it goes on waiting.
  own.hide()
  await settle()
  expect(state.current.value.dialog).toBe('launch-blocked')
  use('launch-blocked').hide()
  await settle()
  expect(state.current.value.dialog).toBe('update-startup')
})

test('windows that show different dialogs at the same moment agree on one, and then are quiet', async () => {
  // With the clock standing still, both choices get the time 1000, so the higher window id
  // decides.
  vi.spyOn(Date, 'now').mockReturnValue(1_000)
  const windows = [openWindow(), openWindow(), openWindow()]
  // Lets the questions of the new windows pass first. One that arrived after `show` would draw an
  // answer, and the count of messages below would be wrong.
  await settle()
  const post = vi.spyOn(BroadcastChannel.prototype, 'postMessage')
  windows[0].use('task').show()
  windows[1].use('log').show()
  await settle()

  const shown = windows.map(({ state }) => state.current.value.dialog)
  expect(new Set(shown).size).toBe(1)
  expect(['task', 'log']).toContain(shown[0])
  // One message for each `show`: a window that applies another's choice does not send it on.
  expect(post).toHaveBeenCalledTimes(2)

  // Wins although the clock has not moved, as its time is one more than the latest known: 1001.
  windows[2].state.change({ dialog: '' })
  await settle()
  expect(windows.map(({ state }) => state.current.value.dialog)).toEqual(['', '', ''])
})

test('a dialog that is open for one friend is shown anew for another, and stays as it is for the same', async () => {
  const [main, multiplayer] = [openWindow(), openWindow()]
  const onShow = vi.fn()
  main.use('share-instance', onShow).show('Alice')
  await settle()
  const download = multiplayer.run(() => useDialogFor('share-instance'))
  for (const friend of ['Alice', 'Bob', undefined]) {
    await download(friend)
    await settle()
  }
  // The first 'Alice' comes from the main window itself. The request for the same friend adds no
  // call, while the other two close and reopen the dialog.
  expect(onShow.mock.calls).toEqual([['Alice'], ['Bob'], [undefined]])
})

test('a window that has dialogs for itself holds up no other', async () => {
  const [main, other] = [openWindow(), openWindow('other')]
  main.use('export').show('/a')
  other.use('peer-initiate').show()
  await settle()
  expect([main, other].map(({ state }) => state.current.value.dialog)).toEqual(['export', 'peer-initiate'])
})

test('a window that is opened for a dialog shows it', async () => {
  openWindow().use('share-instance').show()
  // This window missed the message about the dialog, and learns of it from the answer to its
  // question.
  const opened = openWindow()
  await settle()
  expect(opened.state.current.value.dialog).toBe('share-instance')
})

test('a dialog that nobody has asked for waits for the one that the user is at, but not for what it follows', async () => {
  const { run, use, state } = openWindow()
  const creation = use('add-instance-dialog')
  creation.show()
  void run(() => useQueuedDialog('launch-blocked', 'launch-status'))()
  await settle()
  expect(state.current.value.dialog).toBe('add-instance-dialog')
  creation.hide()
  await settle()
  expect(state.current.value.dialog).toBe('launch-blocked')

  state.change({ dialog: 'launch-status' })
  // `launch-status` is one of the formers here, so it is replaced without being closed first.
  void run(() => useQueuedDialog('launch-blocked', 'launch-status'))()
  await settle()
  expect(state.current.value.dialog).toBe('launch-blocked')
})
