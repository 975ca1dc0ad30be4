/*
 * Checks `follow` with work that ends while the dialog is open, and with work that the user
 * leaves. Notifications land in a plain array that stands in for the queue.
 */
import { createApp, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { CancelledException } from '#shared/exceptions/Exception'
import { kNotificationQueue, type Notification } from '../notifications/useNotifier.ts'
import { useLeavableWork } from './useLeavableWork.ts'

vi.mock('../notifications/useLocaleError.ts', () => ({
  useLocaleError:
    () =>
    ({ message }: Error) =>
      message,
}))

test('a player can leave long work, and is told its end only then', async () => {
  const told: Notification[] = []
  const isShown = ref(true)
  const app = createApp({}).provide(kNotificationQueue, told)
  const { canLeave, follow } = app.runWithContext(() => useLeavableWork({ isShown, hide: () => (isShown.value = false) }, () => 'Export'))

  // Work that ends in the open dialog closes it without a notification.
  await follow(Promise.resolve(), 'A')
  expect([isShown.value, canLeave.value, told]).toEqual([false, false, []])
  isShown.value = true
  // While the dialog is open, a failure goes to the caller instead.
  await expect(follow(Promise.reject(new Error('full')), 'A')).rejects.toThrow('full')

  for (const end of [Promise.resolve(), Promise.reject(new Error('full')), Promise.reject(new CancelledException({ type: 'cancelled' }))]) {
    isShown.value = true
    const left = follow(
      new Promise((resolve) => setTimeout(resolve, 20)).then(() => end),
      'B',
    )
    // The work takes up `end` only after 20 ms. Until then, a rejection would count as unhandled.
    end.catch(() => {})
    expect(canLeave.value).toBe(true)
    isShown.value = false
    await left
    expect(canLeave.value).toBe(false)
  }
  // The work ends after `follow` has returned. Cancelled work adds no entry.
  await vi.waitFor(() =>
    expect(told.map(({ level, body }) => [level, body])).toEqual([
      ['success', 'B'],
      ['error', 'B: full'],
    ]),
  )
})
