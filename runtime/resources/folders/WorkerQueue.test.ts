/*
 * Checks how work on files is paced: which jobs may run together, how failures are repeated, how
 * news about a waiting file is merged and how values leave in batches. Fake timers replace the
 * clock in each test, so a delay passes only when the test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AggregateExecutor } from './AggregateExecutor.ts'
import { createWorkerQueue } from './createWorkerQueue.ts'
import { WorkerQueue } from './WorkerQueue.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('jobs run side by side, but equal ones never', async () => {
  const running: { job: string; end(): void }[] = []
  const queue = new WorkerQueue((job: string) => new Promise<void>((end) => running.push({ job, end })), 2)
  queue.onidle = vi.fn()
  for (const job of ['a', 'a', 'a', 'b', 'c']) queue.push(job)
  const finishNext = async () => {
    running.shift()!.end()
    await vi.advanceTimersByTimeAsync(0)
    return running.map(({ job }) => job)
  }
  expect(running.map(({ job }) => job)).toEqual(['a', 'b'])
  // Of the three `a`, one runs and the other two share one waiting entry. That entry starts when
  // the first `a` ends, ahead of `c`, which arrived later and gets its place only when `b` ends.
  expect(await finishNext()).toEqual(['b', 'a'])
  expect(await finishNext()).toEqual(['a', 'c'])
  expect(await finishNext()).toEqual(['c'])
  expect(queue.onidle).not.toHaveBeenCalled()
  expect(await finishNext()).toEqual([])
  expect(queue.onidle).toHaveBeenCalledOnce()
})

test.each([
  ['EBUSY', 8],
  ['EMFILE', 8],
  ['EACCES', 1],
])('a file that cannot be read for %s is tried %i times', async (code, times) => {
  const read = vi.fn(async () => Promise.reject(Object.assign(new Error(code), { code })))
  const queue = createWorkerQueue(read, (job) => job())
  queue.onerror = vi.fn()
  queue.push({ filePath: 'a' })
  // Seven retries with 1 to 3 s before each take at most 21 s, so a minute covers all eight
  // attempts.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveBeenCalledTimes(times)
  expect(queue.onerror).toHaveBeenCalledExactlyOnceWith({ filePath: 'a' }, expect.objectContaining({ code }))

  // The first attempt starts within `push` and is counted, but its failure comes after `dispose`,
  // so it is neither repeated nor reported.
  queue.push({ filePath: 'b' })
  queue.dispose()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(read).toHaveBeenCalledTimes(times + 1)
  expect(queue.onerror).toHaveBeenCalledOnce()
})

test('what is told of a waiting file is gathered', async () => {
  const read = vi.fn(async () => {})
  const queue = createWorkerQueue(read, async (job) => {
    await vi.advanceTimersByTimeAsync(1)
    await job()
  })
  const [curseforge, modrinth] = [
    { projectId: 1, fileId: 2 },
    { projectId: 'p', versionId: 'v' },
  ]
  queue.push({ filePath: 'a' })
  // The first push is already being read, so this one and the next merge into a single second
  // reading.
  queue.push({ filePath: 'a', metadata: { curseforge }, uris: ['1'], icons: ['x'] })
  queue.push({ filePath: 'a', metadata: { modrinth }, uris: ['2', '1'] })
  await vi.waitFor(() => expect(read).toHaveBeenCalledTimes(2))
  expect(read).toHaveBeenLastCalledWith({ filePath: 'a', metadata: { curseforge, modrinth }, uris: ['1', '2'], icons: ['x'] })
})

test('changes leave together once it is quiet, but a long run of them shows as it goes', () => {
  const batches: number[][] = []
  const executor = new AggregateExecutor(
    (values: number[]) => values,
    (values) => void batches.push(values),
    500,
    1000,
  )
  for (let time = 0; time < 12; time++) {
    executor.push(time)
    vi.advanceTimersByTime(100)
  }
  // The limit runs out at 1000 ms, just before 10 is pushed. The last push, at 1100 ms, restarts
  // the quiet time, so 10 and 11 follow at 1600 ms.
  expect(batches).toEqual([[0, 1, 2, 3, 4, 5, 6, 7, 8, 9]])
  vi.advanceTimersByTime(400)
  expect(batches).toHaveLength(2)
  vi.advanceTimersByTime(2000)
  expect(batches).toHaveLength(2)
})

test('hundreds of changes at once leave in small batches that wait for nothing', () => {
  const batches: number[][] = []
  const executor = new AggregateExecutor(
    (values: number[]) => values,
    (values) => void batches.push(values),
    500,
    1000,
    2,
  )
  for (const value of [1, 2, 3, 4, 5]) executor.push(value)
  expect(batches).toEqual([])
  vi.advanceTimersByTime(100)
  // A full batch sets the delay to 0 ms and the others follow 20 ms apart, so 100 ms are enough
  // for all three.
  expect(batches).toEqual([[1, 2], [3, 4], [5]])
  executor.push(6)
  executor.hurry()
  expect(batches.at(-1)).toEqual([6])
})
