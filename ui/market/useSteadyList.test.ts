/*
 * Takes one list through a wait for slower markets, late results, a new question and a return to
 * the first, on fake timers. Reads wait for a tick, as the list is updated by a watcher that runs
 * after rendering.
 */
import { expect, test, vi } from 'vitest'
import { nextTick, ref, shallowRef } from 'vue'
import { useSteadyList } from './useSteadyList.ts'

vi.useFakeTimers()
const list = (ids: string) => [...ids].map((id) => ({ id }))

test('a list waits a moment for all markets, and then nothing in it moves', async () => {
  const [items, isAwaited, question] = [shallowRef(list('')), ref(true), ref('')]
  const { items: shown, isAnswered } = useSteadyList(items, isAwaited, [question])
  const read = async () => {
    await nextTick()
    return shown.value.map(({ id }) => id).join('')
  }
  items.value = list('ac')
  expect(await read()).toBe('')
  vi.advanceTimersByTime(1000)
  expect(await read()).toBe('ac')

  // From 'ac', a and c hold places 0 and 1; b and d share place 2 and keep their own order there.
  items.value = list('abcd')
  isAwaited.value = false
  expect(await read()).toBe('acbd')

  question.value = 'd'
  isAwaited.value = true
  expect([await read(), isAnswered.value]).toEqual(['acbd', false])
  vi.advanceTimersByTime(1000)
  items.value = list('dc')
  expect([await read(), isAnswered.value]).toEqual(['dc', true])
  items.value = list('dca')
  isAwaited.value = false
  expect(await read()).toBe('dca')

  question.value = ''
  items.value = list('abcd')
  expect(await read()).toBe('abcd')
})
