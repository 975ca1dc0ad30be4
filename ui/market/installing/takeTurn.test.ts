import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { createPromiseSignal } from '#shared/util/promiseSignal'
import { countInstall, createTurns, isInstallUnderWay } from './takeTurn.ts'

test('an installation into a game sees what the one before has brought, and has it go on when it is paused', async () => {
  const isSeen = ref(false)
  const resumed: string[] = []
  const takeTurn = createTurns((path) => resumed.push(path))
  const started: string[] = []
  const install = (name: string, path = '/a', result: Promise<unknown> = Promise.resolve()) => {
    const turn = takeTurn(
      path,
      async () => (started.push(name), result),
      () => isSeen.value,
    )
    turn.catch(() => {})
    return turn
  }
  const failure = createPromiseSignal<void>()
  const failed = install('failed', '/a', failure.promise)
  void install('second')
  await install('elsewhere', '/b')
  expect(started).toEqual(['failed', 'elsewhere'])
  expect(resumed).toEqual(['/a', '/a', '/b'])
  failure.reject(new Error('gone'))
  await expect(failed).rejects.toThrow('gone')
  await vi.waitFor(() => expect(started).toContain('second'))

  void install('third')
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(started).not.toContain('third')
  isSeen.value = true
  await vi.waitFor(() => expect(started).toContain('third'))
})

test('a game is being installed into until the last installation has ended', async () => {
  const [one, other] = [createPromiseSignal<void>(), createPromiseSignal<void>()]
  const counted = [countInstall('/a', one.promise), countInstall('/a', other.promise)]
  other.reject(new Error('gone'))
  await expect(counted[1]).rejects.toThrow('gone')
  expect([isInstallUnderWay('/a'), isInstallUnderWay('/b')]).toEqual([true, false])
  one.resolve()
  await counted[0]
  expect(isInstallUnderWay('/a')).toBe(false)
})
