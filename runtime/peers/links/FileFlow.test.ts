import { setImmediate } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { FileFlow } from './FileFlow.ts'

const SIZE = 64 * 1024
const SECONDS = 10

/**
 * Sends files for some seconds over a way of which nothing is real, not even the time.
 * @param speed in bytes for each millisecond
 * @param latency of a ping on the empty way, in milliseconds
 */
async function sendFiles(speed: number, latency: number) {
  let now = 0
  let freeAt = 0
  let sent = 0
  let longestWait = 0
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const events: { time: number; run: () => unknown }[] = []
  const pass = (size: number) => (freeAt = Math.max(freeAt, now) + size / speed)
  const flow = new FileFlow((begin) => {
    const time = pass(0) + latency
    if (begin > 5000) longestWait = Math.max(longestWait, time - begin - latency)
    events.push({ time, run: () => flow.hearPing(begin) })
  })
  const send = async () => {
    for (; now < SECONDS * 1000; sent += SIZE) await flow.send(SIZE, () => pass(SIZE))
  }
  for (const _ of Array(20)) void send()
  await setImmediate()
  for (let event; (event = events.sort((one, other) => one.time - other.time).shift()); await setImmediate()) {
    now = event.time
    event.run()
  }
  flow.end()
  return { part: sent / (speed * SECONDS * 1000), longestWait }
}

test.each([
  ['a slow way', 1000, 40],
  ['a fast one', 12_500, 2],
  ['a friend on another continent', 12_500, 300],
])('files use %s, and leave room for games', async (_name, speed, latency) => {
  const { part, longestWait } = await sendFiles(speed, latency)
  expect(part).toBeGreaterThan(0.35)
  expect(longestWait).toBeLessThan(300)
})
