import { inject, shallowReactive, type InjectionKey } from 'vue'
import { isCancelled } from '#shared/exceptions/Exception'

export interface Notification {
  level?: 'success' | 'info' | 'warning' | 'error'
  title: string
  body?: string
  /** Reason of a failure. Its description is shown if there is no `body`. */
  error?: unknown
  /** URL of the skin of the player whom the notification is about. */
  avatar?: string
  more?: () => void
  operations?: NotificationOperation[]
  /** Subject of the notification, such as a kind of task. It replaces a shown notification with the same subject. */
  topic?: string
  /** Whether the notification no longer applies. It then disappears. With `isLasting`, it is shown until then, except while others are shown. */
  isOutdated?: () => boolean
  /** Whether the notification waits until the current one has disappeared. If not, it may be dropped. By default, only errors wait. */
  isLasting?: boolean
}

interface NotificationOperation {
  text: string
  icon?: string
  color?: string
  handler: () => void
}

/** New notifications, newest last. Most of those that arrive while another one is shown are dropped, as they would be outdated afterwards. */
type NotificationQueue = Notification[]
export const kNotificationQueue: InjectionKey<NotificationQueue> = Symbol('NotifierQueue')

export const useNotificationQueue = (): NotificationQueue => shallowReactive([])

export function useNotifier(queue = inject(kNotificationQueue, undefined)) {
  if (!queue) throw new Error('Cannot init notifier hook!')

  /** Notifies the user, unless the reason is that they have cancelled an operation. */
  const notify = (notification: Notification) => void (isCancelled(notification.error) || queue.push(notification))

  /** Notifies the user of the success or failure of an operation, under the same title. */
  function subscribeTask(promise: Promise<unknown>, title: string, more?: () => void) {
    promise.then(
      () => notify({ level: 'success', title, more }),
      (error) => notify({ level: 'error', title, more, error }),
    )
  }

  /** Returns a function that starts an operation and notifies the user of its result. */
  const watcherTask = (run: () => Promise<unknown>, title: string, more?: () => void) => () => subscribeTask(run(), title, more)

  return { notify, subscribeTask, watcherTask }
}
