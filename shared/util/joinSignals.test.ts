/*
 * Checks that a joined signal keeps a timeout through garbage collection, and takes its reason
 * from whichever signal aborts first.
 */
import { setFlagsFromString } from 'node:v8'
import { runInNewContext } from 'node:vm'
import { expect, onTestFinished, test } from 'vitest'
import { joinSignals } from './joinSignals.ts'

test('a time limit holds, even if its signal is garbage for all others', async () => {
  setFlagsFromString('--expose-gc')
  // The flag only affects contexts created after it is set, so `gc` is fetched from a new one.
  const collection = setInterval(runInNewContext('gc'), 10)
  onTestFinished(() => clearInterval(collection))
  const joined = joinSignals(new AbortController().signal, undefined, AbortSignal.timeout(100))
  await expect.poll(() => joined.reason).toMatchObject({ name: 'TimeoutError' })
})

test('the first signal that is aborted gives the reason', () => {
  const [early, late] = [new AbortController(), new AbortController()]
  const joined = joinSignals(early.signal, late.signal)
  early.abort('early')
  late.abort('late')
  expect(joined.reason).toBe('early')
  // `joined` is aborted already and fires no further event, so its reason must be taken at once.
  expect(joinSignals(undefined, joined, new AbortController().signal).reason).toBe('early')
})
