/*
 * Checks the three ways in which waiting for a modpack's files ends: an event, a look at the
 * polled state, or the time limit. Every state made here shares one emitter, through which a test
 * sends events. Fake timers let the tests pass 91 seconds at once.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineStateOperations } from '../state/defineStateOperations.ts'
import { ModpackState } from '../state/ModpackState.ts'
import type { SharedState } from '../state/StateClass.ts'
import { Emitter } from '../util/Emitter.ts'
import { waitModpackFiles } from './waitModpackFiles.ts'

const files = [{ path: 'a', hashes: {} }]
const listeners = new Emitter()

function createState() {
  const state = new ModpackState()
  defineStateOperations(state, listeners, { mutations: {}, revalidate: () => {} })
  return state as SharedState<ModpackState>
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('the files come with their event', async () => {
  const waiting = waitModpackFiles(createState())
  listeners.emit('modpackFiles', files)
  expect(await waiting).toBe(files)
  // The event must also end the polling, so no interval may be left.
  expect(vi.getTimerCount()).toBe(0)
})

test('what no event tells is seen a second later', async () => {
  const [ready, failed] = [createState(), createState()]
  const waiting = Promise.allSettled([waitModpackFiles(ready), waitModpackFiles(failed)])
  // Plain assignments after the wait has begun emit nothing here, so only the next look can notice
  // them.
  Object.assign(ready, { ready: true, files })
  failed.error = 'broken'
  await vi.advanceTimersByTimeAsync(1000)
  expect(await waiting).toEqual([
    { status: 'fulfilled', value: files },
    { status: 'rejected', reason: 'broken' },
  ])
})

test('nobody waits for ever', async () => {
  const waiting = expect(waitModpackFiles(createState())).rejects.toThrow('Modpack is not ready')
  await vi.advanceTimersByTimeAsync(90_000)
  // The 90th look still keeps waiting, because the limit is exceeded only at look 91.
  expect(vi.getTimerCount()).toBe(1)
  await vi.advanceTimersByTimeAsync(1000)
  await waiting
})
