// @vitest-environment happy-dom
import { createApp, nextTick, shallowReactive, shallowRef } from 'vue'
import { expect, test, vi } from 'vitest'
import { TaskState } from '#shared/tasks/TaskState'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { keepWindowFor } from '../../shell/tasks/keepWindowFor.ts'
import { kTaskManager } from '../../shell/tasks/useTaskManager.ts'
import { useLastInstalls } from './useLastInstalls.ts'

const closeUnseen = vi.fn()
Object.assign(window, { windowController: { show: () => {}, closeUnseen } })

function createLastInstalls(path: string) {
  const task = shallowReactive({ path, param: {}, state: TaskState.Running })
  const app = createApp({})
  app.provide(kTaskManager, { tasks: shallowRef([task]) } as never)
  app.runWithContext(useLastInstalls)
  return task
}

const mayClose = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))

test('the window stays until a modpack is there, unless the player has paused it', async () => {
  const task = createLastInstalls('installModrinthFile')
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

test.each([
  ['closes a window that was closed meanwhile', ['hidden'], 1],
  ['closes a window that was minimized before, which the browser shows for a moment', ['visible', 'hidden'], 1],
  ['leaves a window that was closed, brought back and minimized', ['hidden', 'visible', 'hidden'], 0],
])('the end of an installation %s', async (_name, changes, times) => {
  closeUnseen.mockClear()
  const task = createLastInstalls('installInstance')
  await nextTick()
  expect(mayClose()).toBe(false)
  for (const state of changes) {
    vi.spyOn(document, 'hidden', 'get').mockReturnValue(state === 'hidden')
    document.dispatchEvent(new Event('visibilitychange'))
  }
  task.state = TaskState.Succeed
  await nextTick()
  expect(closeUnseen).toHaveBeenCalledTimes(times)
})
