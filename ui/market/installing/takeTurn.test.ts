import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { createTurns } from './takeTurn.ts'

test('an installation into a game sees what the one before has brought, and waits for none that is paused', async () => {
  const [isPaused, isSeen] = [ref(false), ref(false)]
  const takeTurn = createTurns(() => isPaused.value)
  const started: string[] = []
  const install = (name: string, path = '/a', result: Promise<unknown> = Promise.resolve()) => {
    const turn = takeTurn(path, async () => (started.push(name), result), () => isSeen.value)
    turn.catch(() => {})
    return turn
  }
  const failure = createPromiseSignal<void>()
  const failed = install('failed', '/a', failure.promise)
  void install('second')
  await install('elsewhere', '/b')
  expect(started).toEqual(['failed', 'elsewhere'])
  failure.reject(new Error('gone'))
  await expect(failed).rejects.toThrow('gone')
  await vi.waitFor(() => expect(started).toContain('second'))

  void install('endless', '/a', new Promise(() => {}))
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(started).not.toContain('endless')
  isSeen.value = true
  await vi.waitFor(() => expect(started).toContain('endless'))
  void install('last')
  isPaused.value = true
  await vi.waitFor(() => expect(started).toContain('last'))
})
