import { computed, ref, shallowRef, watch } from 'vue'
import type { Notification } from './useNotifier.ts'

/** A failure that nobody has seen looks like success. */
const canWait = ({ isLasting, level }: Notification) => isLasting ?? level === 'error'

/** What is still so has to be seen for as long: after a few seconds, a game that lacks mods would look whole. */
const canStay = ({ isLasting, isOutdated }: Notification) => !!isLasting && !!isOutdated

const getFiles = ({ error }: Notification) => (Object(error) as { files?: string[] }).files?.join()

/** Chooses from what is to be told the one thing that is on show. It goes when `isShown` becomes false. */
export function useShownNotification(queue: Notification[], describe: (error: unknown) => string) {
  const isShown = ref(false)
  const notification = shallowRef<Notification>({ title: '' })
  /** Each gets a bar of its own, whose time to be read begins anew. */
  const count = ref(0)
  let waiting: Notification[] = []

  const getBody = ({ body, error }: Notification) => body ?? describe(error)
  const isSame = (one: Notification, other: Notification) =>
    (one.topic && one.topic === other.topic) || (one.title === other.title && getBody(one) === getBody(other))
  /** Whether a page tells in its own words what is told of a task too. Many things can fail for one reason, but not for the same files. */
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
