import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { createTestFolder } from '#tests/support/folders'
import { requestSingleInstance } from './singleInstance.ts'

test('a second start hands its arguments to the first', async () => {
  const folder = join(createTestFolder(), 'data')
  const onSecondStart = vi.fn()
  expect(await requestSingleInstance(folder, [], onSecondStart)).toBe(true)
  expect(await requestSingleInstance(folder, ['--flag', 'tarq://launcher/é'], vi.fn())).toBe(false)
  expect(onSecondStart.mock.calls).toEqual([[['--flag', 'tarq://launcher/é']]])
})

test('of several starts at once after a crash, exactly one takes the place', async () => {
  for (let round = 0; round < 5; round++) {
    const folder = createTestFolder()
    // A program that is killed leaves its socket behind.
    const script = `require('net').createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`
    expect(() => execFileSync(process.execPath, ['-e', script, join(folder, 'instance.sock')])).toThrow()
    expect(existsSync(join(folder, 'instance.sock'))).toBe(true)

    const onSecondStart = vi.fn()
    const results = await Promise.all([1, 2, 3, 4].map((start) => requestSingleInstance(folder, [`${start}`], onSecondStart)))
    expect(results.filter((isOnlyOne) => isOnlyOne)).toHaveLength(1)
    expect(onSecondStart).toHaveBeenCalledTimes(3)
  }
})
