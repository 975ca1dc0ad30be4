import { effectScope, nextTick, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import { useListInParts } from './useListInParts.ts'

test('a long list is built part by part, also when it has grown meanwhile', async () => {
  vi.useFakeTimers()
  const create = (length: number) => Array.from({ length }, (_, index) => index)
  const list = ref(create(5))
  const shown = effectScope().run(() => useListInParts(() => list.value))!
  expect(shown.value).toHaveLength(5)

  list.value = create(100)
  await nextTick()
  expect(shown.value.length).toBeLessThan(50)
  await vi.runAllTimersAsync()
  expect(shown.value).toEqual(list.value)
  vi.useRealTimers()
})
