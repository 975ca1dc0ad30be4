import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { FileFlow } from './FileFlow.ts'

const SIZE = 64 * 1024
const SECONDS = 10

/**
 * Simulates sending files over a connection, without waiting for real time.
 * @param speed in bytes per ms
 * @param latencies round-trip times of the idle connection, in ms, which take turns
 */
async function sendFiles(speed: number, latencies: number[]) {
  let now = 0
  let freeAt = 0
  let count = 0
  let longestWait = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const flow = new FileFlow()
  const arrivals: number[] = []
  const pass = () => {
    freeAt = Math.max(freeAt, now) + SIZE / speed
    if (now > 5000) longestWait = Math.max(longestWait, freeAt - now)
    // Messages arrive in the order in which they were sent.
    arrivals.push(Math.max(arrivals.at(-1) ?? 0, freeAt + latencies[count++ % latencies.length]!))
  }
  const send = async () => {
    while (now < SECONDS * 1000) await flow.send(SIZE, pass)
  }
  for (const _ of Array(64)) void send()
  await setImmediate()
  for (let time; (time = arrivals.shift()); await setImmediate()) {
    now = time
    flow.hearOfArrival(1)
  }
  flow.end()
  return { part: (count * SIZE) / (speed * SECONDS * 1000), longestWait }
}

test.each([
  ['a slow way', 1000, [40]],
  ['a fast one', 12_500, [2]],
  ['a friend on another continent', 12_500, [300]],
  ['a machine that often has other things to do', 4000, [10, 300, 100, 250, 50]],
])('files use %s, and leave room for games', async (_name, speed, latencies) => {
  const { part, longestWait } = await sendFiles(speed, latencies)
  expect(part).toBeGreaterThan(0.35)
  expect(longestWait).toBeLessThan(300)
})
