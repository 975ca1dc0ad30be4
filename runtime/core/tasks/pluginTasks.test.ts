/*
 * Runs real tasks through an app with the plugin and checks what a window's monitor receives.
 * `start` builds the app, one window and a list of received batches. Time is driven by hand:
 * `settle` lets pending promises proceed, and `tick` also lets the interval between two batches
 * pass. Tests subscribe before they expect batches.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createTaskMonitor } from '#bridge/client/createTaskMonitor'
import { TaskState } from '#shared/tasks/TaskState'
import type { TaskBatch } from '#shared/tasks/taskPayloads'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { createTestApp } from '#tests/support/createTestApp'
import { AbortableTask } from './AbortableTask.ts'
import { CancelledError } from './BaseTask.ts'
import { kTasks } from './keys.ts'
import { pluginTasks } from './pluginTasks.ts'
import { task } from './TaskRoutine.ts'

// Only these two timers are faked. `settle` relies on a real `setImmediate` and would hang if that
// were faked too.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

/**
 * Each turn of the event loop runs the promise callbacks that are due, and these can queue more,
 * so one turn may not be enough.
 */
const settle = async () => {
  for (let turn = 0; turn < 8; turn++) await new Promise((resolve) => setImmediate(resolve))
}

/** A task that ends when the test resolves `end`. */
class Transfer extends AbortableTask<void> {
  /**
   * Settles the work from outside: the test resolves it, while `abort` rejects it with the marker
   * that `isAbortedError` recognizes.
   */
  readonly end = createPromiseSignal()
  override from = 'https://example.org/jar'

  protected override process() {
    return this.end.promise
  }

  protected override abort() {
    this.end.reject('aborted')
  }

  protected override isAbortedError(error: unknown) {
    return error === 'aborted'
  }
}

async function start() {
  const { app, logger, openWindow } = createTestApp()
  pluginTasks(app)
  const window = openWindow()
  const monitor = createTaskMonitor(window.connection)
  const batches: TaskBatch[] = []
  monitor.on('task-update', (batch) => batches.push(batch))
  // 500 ms is the interval of the task pusher, so a batch that is waiting gets sent.
  const tick = async () => {
    vi.advanceTimersByTime(500)
    await settle()
  }
  return { tasks: await app.registry.get(kTasks), monitor, batches, window, logger, tick }
}

test('a window sees what runs when it asks, and then what changes, in a few merged batches', async () => {
  const { tasks, monitor, batches, tick } = await start()
  const transfer = new Transfer().setName('jar', { id: '1.20' })
  const done = tasks.submit(
    task('install', async function () {
      await this.yield(transfer)
      return 'installed'
    }),
  )
  // The tasks started before this subscription, so they come in its answer and the later batch has
  // no `adds`.
  const [root] = await monitor.subscribe()
  expect(root).toMatchObject({ id: 0, path: 'install', state: TaskState.Running, to: '', children: [{ id: 1, param: { id: '1.20' } }] })

  transfer.total = 200
  // Makes 199 updates of 2 bytes, 398 in total. The loop leaves `progress` at 200, but the record
  // keeps 199, the value at the last update.
  for (transfer.progress = 1; transfer.progress < 200; transfer.progress++) transfer.update(2)
  await settle()
  // However many updates there were, they merged into two records, one per task. That is below the
  // threshold, so the batch waits for the timer.
  expect(batches).toEqual([])
  await tick()
  const { uuid } = root!
  expect(batches).toEqual([
    {
      adds: [],
      updates: [
        expect.objectContaining({ uuid, id: 1, chunkSize: 398, progress: 199, total: 200, from: 'https://example.org/jar' }),
        expect.objectContaining({ uuid, id: 0, chunkSize: 398 }),
      ],
    },
  ])

  expect(tasks.getActiveTask()?.name).toBe('install')
  transfer.end.resolve()
  expect(await done).toBe('installed')
  expect(tasks.getActiveTask()).toBeUndefined()
  await tick()
  // The child ends before its parent, and the records keep that order.
  expect(batches[1]!.updates.map(({ id, state }) => [id, state])).toEqual([
    [1, TaskState.Succeed],
    [0, TaskState.Succeed],
  ])
  expect(await monitor.subscribe()).toEqual([])
})

test('more than thirty changes are sent at once, and to each window once', async () => {
  const { tasks, monitor, batches, tick, window } = await start()
  await monitor.subscribe()
  // A second subscription of the same window must not lead to a second copy of each batch.
  await monitor.subscribe()
  const transfers = Array.from({ length: 30 }, () => new Transfer().setName('jar'))
  const run = (transfer: Transfer) => tasks.submit(transfer)
  const runs = transfers.map(run)
  await settle()
  // 30 added tasks do not exceed the threshold of 30. The next one makes 31, which is sent without
  // any advance of the timers.
  expect(batches).toHaveLength(0)
  runs.push(run(new Transfer().setName('last')))
  await settle()
  expect(batches.map(({ adds }) => adds.length)).toEqual([31])

  await monitor.unsubscribe()
  transfers[0]!.end.resolve()
  await runs[0]
  await tick()
  // The task that ended after `unsubscribe` added no batch.
  expect(batches).toHaveLength(1)
  await monitor.subscribe()
  window.close()
  transfers[1]!.end.resolve()
  await runs[1]
  await tick()
  // Closing the window has to remove its listeners too, even without `unsubscribe`.
  expect(tasks.emitter.listenerCount('start')).toBe(0)
})

test('a cancelled task holds whoever submitted it until its work has stopped', async () => {
  const { tasks, monitor } = await start()
  const work = createPromiseSignal()
  const settled = vi.fn()
  tasks.submit(task('install', () => work.promise)).catch(settled)
  const [{ uuid } = { uuid: '' }] = await monitor.subscribe()
  await monitor.cancel(uuid)
  // Gives a rejection that comes too early the time to show up.
  await settle()
  expect(settled).not.toHaveBeenCalled()
  work.resolve()
  await settle()
  // The work itself resolved, yet the submitter gets the cancellation.
  expect(settled).toHaveBeenCalledWith(new CancelledError())
})

test('a window cancels what was submitted, and sees failures as records', async () => {
  const { tasks, monitor, batches, logger, tick } = await start()
  const transfer = new Transfer().setName('jar')
  // The expectation is attached before the cancel, so the rejection never goes unhandled.
  const done = expect(tasks.submit(transfer)).rejects.toThrow('Cancelled')
  const [{ uuid } = { uuid: '' }] = await monitor.subscribe()
  await monitor.cancel(uuid)
  await done
  await monitor.cancel('nobody')
  expect(logger.warn).toHaveBeenCalledWith('Cannot cancel a unknown task id nobody')

  const failure = Object.assign(new Error('disk full'), { code: 'ENOSPC' })
  // The submitter gets the very same error object, while the window gets a record with its code
  // and message.
  await expect(tasks.submit(task('copy', () => Promise.reject(failure)))).rejects.toBe(failure)
  await tick()
  // No timer has advanced since the cancel, so both endings share the first batch.
  expect(batches[0]!.updates).toEqual([
    expect.objectContaining({ uuid, state: TaskState.Cancelled }),
    expect.objectContaining({ state: TaskState.Failed, error: expect.objectContaining({ code: 'ENOSPC', message: 'disk full' }) }),
  ])
})
