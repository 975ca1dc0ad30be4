import { inject, shallowReactive, type InjectionKey } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'

export interface Notification {
  level?: 'success' | 'info' | 'warning' | 'error'
  title: string
  body?: string
  /** Why something failed. It is put into words where there is no `body`. */
  error?: unknown
  /** The address of the skin of the player whom it is about. */
  avatar?: string
  /** Leads to what the notification is about. */
  more?: () => void
  operations?: NotificationOperation[]
  /** What it is about, such as a kind of task. It takes the place of one that is shown about the same. */
  topic?: string
  /** Whether it no longer holds. It then goes away. A lasting one stays until then, and only makes way for others meanwhile. */
  isOutdated?: () => boolean
  /** Whether it waits until the one before it has gone, as it is told only once. Failures do unless they say otherwise. */
  isLasting?: boolean
}

interface NotificationOperation {
  text: string
  icon?: string
  color?: string
  handler: () => void
}

/** What is to be told, the newest last. Most that find another one on show are dropped: they would be out of date. */
type NotificationQueue = Notification[]
export const kNotificationQueue: InjectionKey<NotificationQueue> = Symbol('NotifierQueue')

export const useNotificationQueue = (): NotificationQueue => shallowReactive([])

/** Tells the user in a line at the edge of the window how something went. */
export function useNotifier(queue = inject(kNotificationQueue, undefined)) {
  if (!queue) throw new Error('Cannot init notifier hook!')

  /** What the user has cancelled is no failure. */
  const notify = (notification: Notification) => void (isCancelled(notification.error) || queue.push(notification))

  /** Tells the outcome of an operation, good or bad, under the same title. */
  function subscribeTask(promise: Promise<unknown>, title: string, more?: () => void) {
    promise.then(
      () => notify({ level: 'success', title, more }),
      (error) => notify({ level: 'error', title, more, error }),
    )
  }

  /** Makes an action of an operation whose outcome is told. */
  const watcherTask = (run: () => Promise<unknown>, title: string, more?: () => void) => () => subscribeTask(run(), title, more)

  return { notify, subscribeTask, watcherTask }
}
