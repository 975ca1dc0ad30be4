import type { TaskMonitor } from '#shared/bridge/globals'
import type { TaskBatch, TaskOperation } from '#shared/tasks/taskPayloads'
import { Emitter } from '#shared/util/Emitter'
import type { Connection } from '../connection.ts'
import { createListenable } from './createListenable.ts'

export function createTaskMonitor({ invoke, on }: Connection): TaskMonitor {
  const emitter = new Emitter()
  on('task-update', (batch: TaskBatch) => emitter.emit('task-update', batch))

  const operate = (type: TaskOperation['type']) => (id: string) => invoke('task-operation', { type, id })
  return createListenable(emitter, {
    subscribe: () => invoke('task-subscribe'),
    unsubscribe: () => invoke('task-unsubscribe'),
    pause: operate('pause'),
    resume: operate('resume'),
    cancel: operate('cancel'),
  }) as TaskMonitor
}
