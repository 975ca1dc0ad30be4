import type { DesktopWindow } from '#host/DesktopHost'
import type { TaskOperation } from '#shared/tasks/taskPayloads'
import type { LauncherApp } from '../LauncherApp.ts'
import { CANCEL_TIMEOUT } from './BaseTask.ts'
import { createTaskPusher } from './createTaskPusher.ts'
import { kTaskExecutor, kTasks } from './keys.ts'
import { mapTaskToTaskPayload } from './mapTaskToTaskPayload.ts'
import { TaskManager } from './TaskManager.ts'

/** Runs the tasks of all services. Windows can show and control them. */
export function pluginTasks(app: LauncherApp) {
  const logger = app.getLogger('TaskManager')
  const manager = new TaskManager(logger, app.works)
  app.registry.register(kTasks, manager)
  app.registry.register(kTaskExecutor, manager.submit)

  /** For each window, the function that stops sending it the progress of tasks. */
  const pushers = new Map<DesktopWindow, () => void>()

  function unsubscribe(window: DesktopWindow) {
    const stop = pushers.get(window)
    if (!stop) return
    logger.log('Destroy task pusher')
    stop()
    pushers.delete(window)
  }

  app.controller.handle('task-subscribe', ({ sender }) => {
    unsubscribe(sender)
    const stop = createTaskPusher(manager.emitter, (batch) => {
      if (sender.isDestroyed()) unsubscribe(sender)
      else sender.send('task-update', batch)
    })
    pushers.set(sender, stop)
    return [...manager.trees].map(([uuid, root]) => mapTaskToTaskPayload(uuid, root))
  })

  app.controller.handle('task-unsubscribe', ({ sender }) => unsubscribe(sender))

  app.controller.handle('task-operation', (_message, { type, id }: TaskOperation) => {
    const root = manager.trees.get(id)
    if (!root) {
      logger.warn(`Cannot ${type} a unknown task id ${id}`)
      return
    }
    if (!root.isOperable) return
    const operations = {
      pause: () => root.pause(),
      resume: () => root.resume(),
      cancel: () => root.cancel(CANCEL_TIMEOUT),
    }
    if (!Object.hasOwn(operations, type)) return
    logger.log(`Request ${id} to ${type}`)
    // Not awaited: windows are told by an event when the task has paused, resumed or ended.
    void operations[type]()
  })
}
