/*
 * Feeds 500 damaged copies of compiled classes to `describeClass`. Each must give a description or
 * fail with one of the expected messages, and the slowest is held to a time limit.
 */
import { readFile } from 'node:fs/promises'
import { expect, it } from 'vitest'
import { createTestFolder } from '../support/folders.ts'
import { compileFixtures } from './compileFixtures.ts'
import { describeClass } from './describeClass.ts'

/** Generates random numbers for damaging class files. They are the same in each run, so that failures can be reproduced. */
function* randomNumbers(seed: number) {
  for (;;) {
    // `>>> 0` wraps the sum to an unsigned 32-bit number, so the result lies from 0 up to, but not
    // including, 1. Seed 1 becomes 1015568748, which yields about 0.236.
    seed = (Math.imul(seed, 1664525) + 1013904223) >>> 0
    yield seed / 2 ** 32
  }
}

it('a damaged class is read or refused, but never for long', async () => {
  const random = randomNumbers(1)
  const next = (end: number) => Math.floor(random.next().value! * end)
  const files = await compileFixtures(createTestFolder())
  const classes = await Promise.all(files.map((file) => readFile(file)))
  let refused = 0
  let longest = 0
  for (let round = 0; round < 500; round++) {
    const original = classes[round % classes.length]
    // About one copy in four is cut short, possibly to nothing. Copying keeps the original intact
    // for later rounds.
    const bytes = Uint8Array.from(original.subarray(0, next(4) === 0 ? next(original.length) : original.length))
    // Counting down to 0 makes one to four changes.
    for (let change = next(4); change >= 0; change--) bytes[next(bytes.length)] = next(2) ? next(256) : 255
    const start = performance.now()
    try {
      describeClass(bytes)
    } catch (error) {
      expect((error as Error).message).toMatch(/damaged|cut off|nullptr/)
      refused++
    }
    longest = Math.max(longest, performance.now() - start)
  }
  // Guards against damage so mild that the test would prove nothing.
  expect(refused).toBeGreaterThan(100)
  expect(longest).toBeLessThan(5000)
})
