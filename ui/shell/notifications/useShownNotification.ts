import { computed, ref, shallowRef, watch } from 'vue'
import type { Notification } from './useNotifier.ts'

/** Whether the notification waits while another one is shown. Errors do, as the user would otherwise assume success. */
const canWait = ({ isLasting, level }: Notification) => isLasting ?? level === 'error'

/** Whether the notification is shown until it is outdated. A missing mod, for example, stays missing after a few seconds. */
const canStay = ({ isLasting, isOutdated }: Notification) => !!isLasting && !!isOutdated

const getFiles = ({ error }: Notification) => (Object(error) as { files?: string[] }).files?.join()

/** Selects the notification to show from the queue. Setting `isShown` to false closes the current one. */
export function useShownNotification(queue: Notification[], describe: (error: unknown) => string) {
  const isShown = ref(false)
  const notification = shallowRef<Notification>({ title: '' })
  /**
   * Vue's key for the element of the notification. Every notification gets a new element, so that its timeout starts from the
   * beginning.
   */
  const count = ref(0)
  let waiting: Notification[] = []

  const getBody = ({ body, error }: Notification) => body ?? describe(error)
  const isSame = (one: Notification, other: Notification) =>
    (one.topic && one.topic === other.topic) || (one.title === other.title && getBody(one) === getBody(other))
  /**
   * Whether a page and a task report the same failure. Compares their files: many operations may fail for one reason, but not with
   * the same files.
   */
  const isEcho = (one: Notification, other: Notification) => !one.topic !== !other.topic && !!getFiles(one) && getFiles(one) === getFiles(other)

  function show(next: Notification) {
    notification.value = next
    isShown.value = true
    count.value++
  }

  watch(
    () => queue.length,
    () => {
      const newest = queue.at(-1)
      if (!newest) return
      waiting = [...waiting, ...queue.splice(0)].filter((each) => canWait(each) && !isSame(each, newest))
      if (!isShown.value || isSame(newest, notification.value)) return show(newest)
      if (canStay(notification.value)) {
        waiting.push(notification.value)
        show(newest)
      } else if (canWait(newest) && ![notification.value, ...waiting].some((each) => isEcho(each, newest))) {
        waiting.push(newest)
      }
    },
    { immediate: true },
  )
  watch(
    () => notification.value.isOutdated?.(),
    (isOutdated) => isOutdated && (isShown.value = false),
  )
  watch(isShown, (shown) => {
    if (shown) return
    waiting = waiting.filter((each) => !each.isOutdated?.())
    const next = waiting.find((each) => !canStay(each)) ?? waiting[0]
    if (!next) return
    waiting = waiting.filter((each) => each !== next)
    show(next)
  })

  return { isShown, notification, count, getBody, stays: computed(() => canStay(notification.value)) }
}
