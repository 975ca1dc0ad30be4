/*
 * Runs `useInstanceEdit` against an instance record held in a ref. The mocked `edit` writes into
 * that ref, which triggers the model's synchronous watcher, so saved values come back as they
 * would from a store. Fake timers let the tests pass the two seconds of the automatic save at
 * once.
 */
import { createApp, effectScope, nextTick, shallowRef } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTemplate, type Instance } from '#shared/instances/Instance'
import type { EditInstanceOptions } from '#shared/services/InstanceService'
import { Settings } from '#shared/state/Settings'
import { kLaunchButton } from '../launch/useLaunchButton.ts'
import { kSettings } from '../shell/models/useSettingsState.ts'
import { useInstanceEdit } from './useInstanceEdit.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const createInstance = (changes: Partial<Instance>) => ({ ...createTemplate(), path: '/a', name: 'A', ...changes })

/** Opens the settings of an instance. `edit` changes its record as the main process would. */
function open(record: Partial<Instance> = {}) {
  const instance = shallowRef<Instance>(createInstance(record))
  const edit = vi.fn(async ({ instancePath, ...changes }: EditInstanceOptions) => {
    // The ref holds a single record, so changes for another path are dropped.
    if (instancePath === instance.value.path) instance.value = { ...instance.value, ...(changes as Partial<Instance>) }
  })
  const settings = Object.assign(new Settings(), { globalVmOptions: ['-Dall'], globalHideLauncher: true })
  // Replaced during setup, when the model registers its listener. `open` therefore returns a
  // function that looks this variable up at each call.
  let launch: () => unknown = () => {}
  const app = createApp({})
    .provide(kSettings, { state: shallowRef(settings) } as never)
    .provide(kLaunchButton, { usePreclickListener: (listener: typeof launch) => (launch = listener) } as never)
  const page = effectScope()
  // The app context makes the provided values injectable outside a component. The scope lets a
  // test end the page with `page.stop()`.
  const model = page.run(() => app.runWithContext(() => useInstanceEdit(instance, edit, shallowRef([]))))!
  return { model, instance, edit, page, launch: () => launch() }
}

test('changes of a moment are saved together, and "as for all games", "none" and a value stay apart', async () => {
  const { model, edit, instance } = open({ showLog: true, minMemory: 1, assignMemory: true })
  model.vmOptions.set(['-Dold'])
  model.vmOptions.set([])
  model.showLog.reset()
  model.assignMemory.reset()
  expect(model.vmOptions).toMatchObject({ value: [], isGlobal: false })
  await vi.advanceTimersByTimeAsync(2000)
  // Resetting `assignMemory` also resets both amounts. The strict comparison needs these keys to
  // be present with undefined, as a missing key would leave the stored value alone.
  const none = { showLog: undefined, assignMemory: undefined, minMemory: undefined, maxMemory: undefined }
  expect(edit.mock.calls).toStrictEqual([[{ instancePath: '/a', vmOptions: [], ...none }]])

  model.vmOptions.reset()
  // Setting an amount implies manual memory, so `assignMemory` turns true again without being set
  // here.
  model.maxMemory.set(2048)
  await vi.advanceTimersByTimeAsync(2000)
  expect(model.vmOptions).toMatchObject({ value: ['-Dall'], isGlobal: true })
  expect(instance.value).toMatchObject({ assignMemory: true, maxMemory: 2048 })
})

test('a change of the record leaves alone what the user is at, and another instance takes its place', async () => {
  const { model, instance } = open({ icon: 'old' })
  model.data.name = 'Typed'
  model.hideLauncher.set(false)
  // The typed name differs from the old record and stays, while the untouched icon follows the new
  // one. `hideLauncher` stays because pending changes lie over the record.
  instance.value = { ...instance.value, playtime: 5, icon: 'new', name: 'Elsewhere' }
  expect(model.data).toMatchObject({ name: 'Typed', icon: 'new' })
  expect(model.hideLauncher.value).toBe(false)

  await model.save()
  expect(instance.value.name).toBe('Typed')
  expect(model.isModified.value).toBe(false)

  model.data.name = 'Lost'
  // A new path reloads the whole form. The unsaved `hideLauncher` stays filed under "/a", so "/b"
  // shows the global value.
  instance.value = createInstance({ path: '/b', name: 'B' })
  expect(model.data.name).toBe('B')
  expect(model.hideLauncher.isGlobal).toBe(true)
})

test('a launch waits for what is not saved, and does not begin when that fails', async () => {
  const { model, edit, instance, launch, page } = open()
  // The entry is deleted after a successful `edit`, so this failure keeps `env` pending and the
  // second launch sends it again.
  edit.mockRejectedValueOnce(new Error('The disk is full'))
  model.env.value = { A: '1' }
  await expect(launch()).rejects.toThrow('full')

  // A change during a save is saved with the next one.
  const saved = launch()
  // This puts a new object in the map while the old one is being sent. `flush` sees the difference
  // and keeps the entry.
  model.javaPath.value = '/java'
  await saved
  expect(instance.value).toMatchObject({ env: { A: '1' }, java: '' })
  expect(model.javaPath.value).toBe('/java')
  // Ending the scope runs `flush`, which saves the remaining path without the timer.
  page.stop()
  await nextTick()
  expect(instance.value.java).toBe('/java')
})
