import type { EventEmitter } from 'node:events'
import type { TaskAddedPayload, TaskBatch, TaskChangedPayload } from '#shared/tasks/taskPayloads'
import type { BaseTask } from './BaseTask.ts'
import type { TaskEvents } from './keys.ts'

/** Time between two messages to a window about running tasks, in ms, and the number of changes for which one is sent earlier. */
const INTERVAL = 500
const THRESHOLD = 30

/**
 * Pushes the events of tasks to a window in batches.
 * @returns a function that ends this
 */
export function createTaskPusher(emitter: EventEmitter<TaskEvents>, push: (batch: TaskBatch) => void): () => void {
  let adds: TaskAddedPayload[] = []
  let updates = new Map<string, TaskChangedPayload>()
  let timer: NodeJS.Timeout | undefined

  function flush() {
    clearTimeout(timer)
    timer = undefined
    const batch = { adds, updates: [...updates.values()] }
    adds = []
    updates = new Map()
    push(batch)
  }

  function schedule() {
    if (adds.length + updates.size > THRESHOLD) flush()
    else timer ??= setTimeout(flush, INTERVAL)
  }

  /** Merges all changes of a task within a batch into one record. */
  function change(uuid: string, { id }: BaseTask, changes: Partial<TaskChangedPayload>) {
    const key = `${uuid}@${id}`
    const record = updates.get(key) ?? { uuid, id, time: Date.now() }
    updates.set(key, Object.assign(record, changes))
    schedule()
  }

  const changeState = (uuid: string, task: BaseTask) => change(uuid, task, { state: task.state })

  const listeners: { [Name in keyof TaskEvents]: (...args: TaskEvents[Name]) => void } = {
    start(uuid, { id, parent, path, param, from, to, isOperable }) {
      adds.push({ from, to, uuid, id, parentId: parent?.id, path, param, isOperable, time: Date.now() })
      schedule()
    },
    update(uuid, task, chunkSize) {
      const { progress, total, from, to, isOffline } = task
      const moved = updates.get(`${uuid}@${task.id}`)?.chunkSize
      change(uuid, task, {
        progress,
        total,
        isOffline,
        ...(from !== undefined && { from }),
        ...(to !== undefined && { to }),
        ...(chunkSize !== undefined && { chunkSize: (moved ?? 0) + chunkSize }),
      })
    },
    pause: changeState,
    resume: changeState,
    success: changeState,
    cancel: changeState,
    fail: (uuid, task, error) => change(uuid, task, { error, state: task.state }),
  }

  const entries = Object.entries(listeners) as [keyof TaskEvents, () => void][]
  for (const [event, listener] of entries) emitter.on(event, listener)
  return () => {
    for (const [event, listener] of entries) emitter.removeListener(event, listener)
    clearTimeout(timer)
  }
}
