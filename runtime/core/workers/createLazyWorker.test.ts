/*
 * Tests the calls to a lazily started worker from both ends. Most tests use serve(), which
 * connects createLazyWorker and serveWorker by a message channel within one thread, so that
 * handlers can share variables with the test. The last test runs real threads, because it is about
 * their exit and their crash. The number of calls of the start function shows how many threads
 * were needed.
 */
import { MessageChannel, Worker } from 'node:worker_threads'
import { afterEach, expect, test, vi } from 'vitest'
import { createLazyWorker } from './createLazyWorker.ts'
import { serveWorker, type WorkerHandlers } from './serveWorker.ts'

const logger = { log: vi.fn(), warn: vi.fn(), error: vi.fn() }
/**
 * Filled by serve() and emptied after each test, so that no open port outlives its test.
 */
const cleanUps: (() => void)[] = []

afterEach(() => {
  vi.useRealTimers()
  for (const cleanUp of cleanUps.splice(0)) cleanUp()
  logger.log.mockClear()
})

/** Stand-in for a worker thread: its handlers run in the test's thread. All messages are copied, as between threads. */
function serve<Methods extends object>(handlers: WorkerHandlers, asyncGenerators: (keyof Methods & string)[] = []) {
  // One port answers as the worker thread, the other takes the place of the Worker object. It only
  // needs terminate in addition, which closes the channel.
  const start = vi.fn(() => {
    const { port1, port2 } = new MessageChannel()
    serveWorker(handlers, port2)
    return Object.assign(port1, { terminate: vi.fn(async () => port1.close()) }) as unknown as Worker
  })
  const methods = Object.keys(handlers) as (keyof Methods & string)[]
  const [worker, dispose] = createLazyWorker<Methods>(start, { methods, asyncGenerators }, logger)
  cleanUps.push(dispose)
  return { worker, start }
}

test('calls settle on their own, whichever ends first, with copies and whole errors', async () => {
  const ends: string[] = []
  const { worker, start } = serve<{ echo(value: unknown, delay?: number): Promise<unknown>; fail(kind: string): Promise<void> }>({
    async echo(value, delay = 0) {
      await new Promise((resolve) => setTimeout(resolve, delay))
      return value
    },
    fail(kind: string) {
      if (kind === 'text') throw 'no error'
      const error = Object.assign(new RangeError('too far'), { code: 'FAR' })
      // An AggregateError with one error arrives as that error, and one with several arrives as a
      // list.
      throw kind === 'one' ? new AggregateError([error]) : kind === 'two' ? new AggregateError([error, error]) : error
    },
  })
  await Promise.all([worker.echo('slow', 30).then(() => ends.push('slow')), worker.echo('quick').then(() => ends.push('quick'))])
  expect(ends).toEqual(['quick', 'slow'])
  // A property that is undefined survives the copy, which it would not as JSON.
  expect(await worker.echo({ some: undefined })).toEqual({ some: undefined })

  const record = { name: 'RangeError', message: 'too far', code: 'FAR', stack: expect.stringContaining('too far') }
  await expect(worker.fail('')).rejects.toEqual(record)
  await expect(worker.fail('one')).rejects.toEqual(record)
  await expect(worker.fail('two')).rejects.toEqual([record, record])
  await expect(worker.fail('text')).rejects.toBe('no error')
  // A function cannot be copied, so posting the request throws. The caller gets this as a
  // rejection, and the thread remains usable.
  await expect(worker.echo(() => {})).rejects.toThrow('could not be cloned')
  expect(start).toHaveBeenCalledTimes(1)
})

test('results that come one by one can be looped over and left early', async () => {
  const closed = vi.fn()
  const { worker } = serve<{ count(to: number): AsyncGenerator<number> }>(
    {
      async *count(to: number) {
        try {
          for (let number = 1; number <= to; number++) yield number
        } finally {
          closed()
        }
      },
    },
    ['count'],
  )
  const all: number[] = []
  for await (const number of worker.count(3)) all.push(number)
  expect(all).toEqual([1, 2, 3])
  expect(closed).toHaveBeenCalledTimes(1)
  // Leaving the loop must also end the generator on the other side, or its finally block would
  // never run. No reply is awaited for this, so the test has to wait for the second call of
  // closed.
  for await (const _number of worker.count(3)) break
  await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(2))
})

test('a thread sleeps after a minute without work, but not while a call waits or a loop is open', async () => {
  // Only these two are faked: turn() needs the real setImmediate to let messages through.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let answer!: () => void
  const { worker, start } = serve<{ wait(): Promise<void>; quick(): Promise<void>; count(): AsyncGenerator<number> }>(
    {
      wait: () => new Promise<void>((resolve) => (answer = resolve)),
      quick() {},
      async *count() {
        yield 1
      },
    },
    ['count'],
  )
  // Messages between the ports need turns of the event loop to arrive, so the idle message is in
  // before the clock moves.
  const turn = () => new Promise((resolve) => setImmediate(() => setImmediate(resolve)))
  const minute = async () => {
    await turn()
    vi.advanceTimersByTime(60_000)
  }
  const waiting = worker.wait()
  const loop = worker.count()
  await loop.next()
  // A minute passes with both the call and the loop open. After the answer, another one passes
  // with the loop alone.
  await minute()
  await turn()
  answer()
  await waiting
  await minute()
  // The generator still continues after its first value, which proves that its thread was kept.
  expect((await loop.next()).done).toBe(true)
  expect(start).toHaveBeenCalledTimes(1)

  await minute()
  expect(logger.log).toHaveBeenLastCalledWith(expect.stringMatching(/^Dispose the worker /))
  await worker.quick()
  expect(start).toHaveBeenCalledTimes(2)
})

test('a thread that dies fails the calls it leaves unanswered, and the next call gets a new one', async () => {
  // The type 'hang' has no branch, so its calls stay unanswered until the thread ends. The crash
  // is thrown outside the message handler, as an uncaught error of the thread.
  const program = `require('worker_threads').parentPort.on('message', ({ type, id }) => {
    if (type === 'exit') process.exit(3)
    if (type === 'crash') setImmediate(() => { throw new Error('broken') })
    if (type === 'work') require('worker_threads').parentPort.postMessage({ id, result: 'done' })
  })`
  type Methods = Record<'exit' | 'crash' | 'work' | 'hang', () => Promise<unknown>>
  const [worker, dispose] = createLazyWorker<Methods>(() => new Worker(program, { eval: true }), { methods: ['exit', 'crash', 'work', 'hang'] }, logger)
  // This call is open when the other one ends the thread, so both must fail with the exit code.
  const hanging = expect(worker.hang()).rejects.toThrow('code 3')
  await expect(worker.exit()).rejects.toThrow('code 3')
  await hanging
  await expect(worker.crash()).rejects.toThrow('broken')
  expect(await worker.work()).toBe('done')

  // The handler is attached before dispose() rejects the call.
  const last = expect(worker.hang()).rejects.toMatchObject({ exception: { type: 'workerDisposedError' } })
  dispose()
  await last
  await expect(worker.work()).rejects.toThrow('The worker is disposed')
})
