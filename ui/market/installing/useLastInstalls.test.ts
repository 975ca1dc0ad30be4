// @vitest-environment happy-dom
import { createApp, nextTick, shallowReactive, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { TaskState } from '#shared/tasks/TaskState'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { keepWindowFor } from '../../shell/tasks/keepWindowFor.ts'
import { kTaskManager } from '../../shell/tasks/useTaskManager.ts'
import { useLastInstalls } from './useLastInstalls.ts'

Object.assign(window, { windowController: { show: () => {}, closeUnseen: () => {} } })

test('the window stays until a modpack is there, unless the player has paused it', async () => {
  const task = shallowReactive({ path: 'installModrinthFile', param: {}, state: TaskState.Running })
  const app = createApp({})
  app.provide(kTaskManager, { tasks: shallowRef([task]) } as never)
  app.runWithContext(useLastInstalls)
  const mayClose = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const modpack = createPromiseSignal<void>()
  void keepWindowFor(modpack.promise)
  await nextTick()

  expect(mayClose()).toBe(false)
  task.state = TaskState.Paused
  expect(mayClose()).toBe(true)
  task.state = TaskState.Running
  expect(mayClose()).toBe(false)
  modpack.resolve()
  await vi.waitFor(() => expect(mayClose()).toBe(true))

  // The modpack's instance has been created, and its files are being downloaded.
  task.path = 'installInstance'
  expect(mayClose()).toBe(false)
  task.state = TaskState.Paused
  expect(mayClose()).toBe(true)
})
