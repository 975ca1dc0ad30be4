/*
 * Feeds the task records with a snapshot and batches shaped like those of the main process,
 * without a window or a component. The checks cover the order of the top-level tasks, the tree
 * below them, the count of downloaded bytes, clearing, and duplicates.
 */
import { expect, test, vi } from 'vitest'
import { TaskState } from '#shared/tasks/TaskState'
import type { TaskAddedPayload, TaskPayload } from '#shared/tasks/taskPayloads'
import { createTaskRecords } from './createTaskRecords.ts'

/**
 * Without a `parentId` the task is a top-level one.
 */
const added = (uuid: string, id: number, parentId?: number): TaskAddedPayload => ({ uuid, id, parentId, path: 'install', param: {}, isOperable: true, time: 1 })
const running = (uuid: string) =>
  ({ ...added(uuid, 0), from: '', to: '', state: TaskState.Running, progress: 1, total: 9, isOffline: false, children: [] }) as TaskPayload

test('the tasks of a window follow what the main process tells', () => {
  const records = createTaskRecords()
  records.load([running('a'), running('b')])
  // Parents come before their parts, since a part is attached only to a parent that is already
  // known: 2 goes below 1, and 1 below 0. Only 0 enters the list, ahead of the loaded tasks.
  records.apply({ adds: [added('c', 0), added('c', 1, 0), added('c', 2, 1)], updates: [] })

  const roots = () => records.tasks.value.map(({ taskId }) => taskId)
  expect(roots()).toEqual(['c', 'a', 'b'])
  const [root] = records.tasks.value
  const [child] = root.rawChildren
  // `childCount` covers direct parts only, so the root has 1 although two tasks lie below it. The
  // total is -1 because an added task does not tell it.
  expect([root.childCount, child.id, child.total, child.rawChildren.length]).toEqual([1, 'c@1', -1, 1])

  const error = { name: 'Error', message: 'no space' }
  // Of the five chunks only the first counts, which gives 1000: two updates have no source, one
  // has a file path, and the last has a URL but no record. The empty `from` of part 1 lets `to`
  // become its message.
  records.apply({
    adds: [],
    updates: [
      { uuid: 'c', id: 2, time: 2, from: 'https://files.test/client.jar', chunkSize: 1000 },
      { uuid: 'c', id: 1, time: 2, from: '', to: 'client.jar', progress: 5, chunkSize: 1000 },
      { uuid: 'c', id: 0, time: 2, state: TaskState.Failed, error, chunkSize: 1000 },
      { uuid: 'a', id: 0, time: 2, from: 'C:\\pack.zip', chunkSize: 7 },
      { uuid: 'unknown', id: 0, time: 2, from: 'https://files.test/', chunkSize: 7 },
    ],
  })
  expect([child.message, child.progress, root.message, records.throughput.value]).toEqual(['client.jar', 5, error, 1000])

  records.apply({
    adds: [],
    updates: [
      { uuid: 'a', id: 0, time: 3, state: TaskState.Succeed },
      { uuid: 'b', id: 0, time: 3, state: TaskState.Cancelled },
    ],
  })
  records.clear()
  expect(roots()).toEqual(['c'])
})

test('a task that is told twice stands once', () => {
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const records = createTaskRecords()
  records.load([running('a')])
  // The record from the snapshot stays, and the repeated one is dropped before it reaches the
  // list.
  records.apply({ adds: [added('a', 0)], updates: [] })
  expect(records.tasks.value).toHaveLength(1)
  expect(warn).toHaveBeenCalledWith('Skip for duplicated task a@0 install')
})
