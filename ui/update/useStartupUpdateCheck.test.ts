/*
 * Runs the startup check on a fake update state, with the clock fixed at hour 100, and counts how
 * often the dialog opens.
 */
import { expect, test, vi } from 'vitest'
import { computed, shallowRef } from 'vue'
import { useStartupUpdateCheck } from './useStartupUpdateCheck.ts'

const HOUR = 3_600_000

// A dismissal 23 hours ago still holds, while 24 reaches the limit. With -24 it lies in the
// future, and the absolute difference counts.
test.each([
  ['1.2.0', '1.1.0', undefined, true],
  ['1.2.0', '1.2.0', undefined, false],
  ['1.1.0', '1.2.0', undefined, false],
  ['nightly-b', 'nightly-a', undefined, true],
  ['', '1.1.0', undefined, false],
  ['1.2.0', '1.1.0', { version: '1.2.0', hours: 23 }, false],
  ['1.2.0', '1.1.0', { version: '1.2.0', hours: 24 }, true],
  ['1.2.0', '1.1.0', { version: '1.2.0', hours: -24 }, true],
  ['1.3.0', '1.1.0', { version: '1.2.0', hours: 1 }, true],
])('%s is offered to whoever has %s and dismissed %o: %s', async (latest, version, dismissed, isOffered) => {
  const updateInfo = shallowRef<any>()
  const showDialog = vi.fn()
  const { checkStartupUpdate } = useStartupUpdateCheck({
    updateSettings: {
      version: computed(() => version),
      updateInfo: computed(() => updateInfo.value),
      updateStatus: computed(() => 'pending' as const),
      // The result of the check arrives after the call has ended.
      checkUpdate: async () => void setTimeout(() => (updateInfo.value = { name: latest, newUpdate: true }), 150),
    },
    showDialog,
    now: () => 100 * HOUR,
    readDismissMeta: () => dismissed && { lastDismissedVersion: dismissed.version, lastDismissedAt: (100 - dismissed.hours) * HOUR },
  })
  // The second call returns at once, because the first sets its flag before it awaits anything.
  // The result, due after 150 ms, is found after the second wait of 100 ms.
  await Promise.all([checkStartupUpdate(), checkStartupUpdate()])
  expect(showDialog).toHaveBeenCalledTimes(isOffered ? 1 : 0)
})
