/*
 * Tests how a task moves between its states, with tasks that are started directly and no task
 * manager. Most tests drive a Step, whose work ends just when the test settles its outcome, alone
 * or as a child of a routine. Where the order of events matters, record() supplies the callbacks
 * given to start, and the test compares the list they fill. Many requests are left unawaited on
 * purpose, so that the state between a request and its effect can be checked.
 */
import { describe, expect, test, vi } from 'vitest'
import { createPromiseSignal, type PromiseSignal } from '#shared/util/promiseSignal'
import { TaskState } from '#shared/tasks/TaskState'
import { AbortableTask } from './AbortableTask.ts'
import { BaseTask, CancelledError, type TaskContext } from './BaseTask.ts'
import { task } from './TaskRoutine.ts'

/**
 * Promise callbacks that are already due run before setImmediate, so one await of this lets a
 * chain of settled promises run to its end.
 */
const soon = () => new Promise<void>((resolve) => setImmediate(resolve))

/** A task that stops one turn of the event loop after its abort, and ends when the test resolves `outcome`. */
class Step extends AbortableTask<string> {
  /**
   * Tells whether a resume has called process again or merely changed the state.
   */
  runs = 0
  outcome = createPromiseSignal<string>()
  private stop?: PromiseSignal<string>

  constructor(name = 'step') {
    super()
    this.setName(name)
  }

  /**
   * The stop signal is new for each run, while the outcome is shared by all runs, so a test can
   * settle it in whichever run it likes. If both are settled already, the outcome wins because it
   * comes first in the race.
   */
  protected override process() {
    this.runs++
    this.stop = createPromiseSignal()
    return Promise.race([this.outcome.promise, this.stop.promise])
  }

  /**
   * The signal is read before the delay. By the time the callback runs, a new run may have
   * replaced this.stop, and that run must not be rejected.
   */
  protected override abort() {
    const { stop } = this
    setImmediate(() => stop?.reject('aborted'))
  }

  protected override isAbortedError(error: unknown) {
    return error === 'aborted'
  }
}

/** Creates callbacks that record the events of tasks as "<event> <path>". */
function record() {
  const events: string[] = []
  const on = (what: string) => (task: BaseTask<any>) => void events.push(`${what} ${task.path}`)
  const context: TaskContext = {
    onStart: on('start'),
    onSucceed: on('succeed'),
    onFailed: on('fail'),
    onPaused: on('pause'),
    onResumed: on('resume'),
    onCancelled: on('cancel'),
  }
  return { events, context }
}

test('a routine names, numbers and sums its steps', async () => {
  const steps = [new Step('json').setName('json', { id: 'a' }), new Step('jar'), new Step('log')]
  const root = task('install', async function () {
    const first = await this.yield(steps[0]!)
    return [first, ...(await this.all([steps[1]!, steps[2]!]))]
  })
  const updates: [string, number | undefined][] = []
  const done = root.startAndWait({ onUpdate: (task, size) => updates.push([task.path, size]) })
  // Setting the name again without a param keeps the earlier one, so the step still has { id: 'a'
  // } below.
  steps[0]!.setName('json').outcome.resolve('1')
  await soon()
  expect([root, ...steps].map(({ id, path }) => `${id} ${path}`)).toEqual(['0 install', '1 install.json', '2 install.jar', '3 install.log'])
  expect(steps[0]!.param).toEqual({ id: 'a' })

  // The progress of 120 is 100 + 20. The two totals set here make 300, and the tasks without a set
  // total bring the sum to 299.
  Object.assign(steps[0]!, { total: 100, progress: 100 })
  Object.assign(steps[1]!, { total: 200, progress: 20 })
  // An update is reported for the step first and then for its parent, with the same size.
  steps[1]!.update(20)
  expect(root).toMatchObject({ total: 299, progress: 120 })
  expect(updates).toEqual([
    ['install.jar', 20],
    ['install', 20],
  ])
  // The steps end in reverse order, but the results keep the order of the list given to all().
  steps[2]!.outcome.resolve('3')
  steps[1]!.outcome.resolve('2')
  expect(await done).toEqual(['1', '2', '3'])
  expect(root.get()).toEqual(['1', '2', '3'])
})

test('a step is paused, run again and ends; requests that follow each other at once do no harm', async () => {
  const { events, context } = record()
  const step = new Step()
  step.start(context)
  // Not awaited, because the abort needs another turn of the event loop: until then the task still
  // counts as running.
  const pause = step.pause()
  expect(step.isRunning).toBe(true)
  await pause
  expect(step.isPaused).toBe(true)
  // The second request is made before the first has settled. Both events are reported, but the
  // work is not run again in between, so runs stays at 1.
  const requests = [step.resume(), step.pause()]
  await Promise.all(requests)
  expect(step).toMatchObject({ isPaused: true, runs: 1 })
  await step.resume()
  await soon()
  step.outcome.resolve('done')
  expect(await step.wait()).toBe('done')
  expect(step.runs).toBe(2)
  expect(events).toEqual(['start step', 'pause step', 'resume step', 'pause step', 'resume step', 'succeed step'])
})

describe('a pause that meets the end of the work', () => {
  test('completes, and the task counts as done', async () => {
    const { events, context } = record()
    const step = new Step()
    step.start(context)
    // The result is there before the pause is requested, so it wins: the pause resolves without a
    // pause event, and nothing is run again.
    step.outcome.resolve('done')
    await step.pause()
    expect(step.state).toBe(TaskState.Succeed)
    expect(events).toEqual(['start step', 'succeed step'])
  })

  test('pauses the routine all the same, which goes on with its next step when it is resumed', async () => {
    const steps = [new Step('one'), new Step('two')]
    const root = task('root', async function () {
      for (const step of steps) await this.yield(step)
      return 'whole'
    })
    root.start()
    steps[0]!.outcome.resolve('')
    await root.pause()
    // Gives the routine time to go on if it wrongly would. Its second step must still be idle,
    // since a paused routine starts no further step.
    await soon()
    expect(root.isPaused).toBe(true)
    expect(steps.map((step) => step.state)).toEqual([TaskState.Succeed, TaskState.Idle])
    await root.resume()
    await soon()
    steps[1]!.outcome.resolve('')
    expect(await root.wait()).toBe('whole')
  })
})

test('cancelling reaches paused and running children alike and releases those who wait at once', async () => {
  const steps = [new Step('paused'), new Step('running')]
  const root = task('root', async function () {
    await this.all(steps)
  })
  const { events, context } = record()
  root.start(context)
  await steps[0]!.pause()
  // The expectation is attached before the cancel, so the rejection has a handler when it comes.
  // Those who wait are released while the children are still stopping, which is why the root's
  // cancel event is missing at first.
  const waiting = expect(root.wait()).rejects.toThrow(CancelledError)
  const cancel = root.cancel()
  expect(root.isCancelled).toBe(true)
  await waiting
  expect(events).not.toContain('cancel root')
  await cancel
  expect(steps.map((step) => step.state)).toEqual([TaskState.Cancelled, TaskState.Cancelled])
  // The parent reports its cancellation after its children have reported theirs.
  expect(events.slice(-3)).toEqual(['cancel root.paused', 'cancel root.running', 'cancel root'])
  expect(events.join()).not.toContain('fail')
})

test('a paused task is cancelled, an idle one never starts', async () => {
  const [paused, idle] = [new Step(), new Step()]
  paused.start()
  await paused.pause()
  // The paused step has no work left to abort and is not run again for the cancel. The idle one
  // only remembers it, and refuses to start later.
  await Promise.all([paused.cancel(), idle.cancel()])
  expect(paused).toMatchObject({ isCancelled: true, runs: 1 })
  expect(() => idle.start()).toThrow(CancelledError)
})

test('work that ignores a cancel is given up after the time limit, and may still succeed', async () => {
  vi.useFakeTimers()
  try {
    const { events, context } = record()
    const work = createPromiseSignal<string>()
    const root = task('root', () => work.promise)
    // Its abort does nothing, so only the time limit can end the wait for it.
    const stubborn = new (class extends Step {
      protected override abort() {}
    })()
    const parent = task('parent', function () {
      return this.all([root, stubborn])
    })
    parent.start(context)
    const cancel = parent.cancel(5000)
    // One millisecond before the limit of 5000 the step is still waited for; the next millisecond
    // gives it up.
    await vi.advanceTimersByTimeAsync(4999)
    expect(events).not.toContain('cancel parent.step')
    await vi.advanceTimersByTimeAsync(1)
    await cancel
    expect(events).toContain('cancel parent')
    // The parent has already been reported as cancelled. Work that ends after that still turns its
    // own task into a succeeded one.
    work.resolve('late')
    await vi.advanceTimersByTimeAsync(0)
    expect(root.state).toBe(TaskState.Succeed)
    expect(events.at(-1)).toBe('succeed parent.root')
  } finally {
    vi.useRealTimers()
  }
})

test('an error that looks like a stop nobody asked for is a failure', async () => {
  const step = new Step()
  // isAbortedError accepts this value, but neither a pause nor a cancel was requested. The task
  // must fail with it instead of resting or running again.
  step.outcome.reject('aborted')
  await expect(step.startAndWait()).rejects.toBe('aborted')
  expect(() => step.get()).toThrow('aborted')
  expect(step.runs).toBe(1)
})

test('failures of children side by side: the first at once, or all together at the end', async () => {
  const failing = (error: unknown) => task('bad', () => Promise.reject(error))
  const running = new Step()
  const strict = task('strict', function () {
    return this.all([failing(new Error('a')), running])
  })
  await expect(strict.startAndWait()).rejects.toThrow('a')
  // The first failure also cancels the sibling, and this has happened by the time the parent
  // rejects.
  expect(running.isCancelled).toBe(true)

  const patient = (...errors: unknown[]) =>
    task('patient', function () {
      const getErrorMessage = (errors: unknown[]) => `${errors.length} failed`
      return this.all([...errors.map(failing), task('good', () => 1)], { throwErrorImmediately: false, getErrorMessage })
    }).startAndWait()
  // A single failure is passed on as it is, without getErrorMessage. Several are joined, and an
  // AggregateError counts by its parts: 'a' plus 'b' and 'c' makes three.
  await expect(patient('a')).rejects.toBe('a')
  await expect(patient('a', new AggregateError(['b', 'c']))).rejects.toMatchObject({ message: '3 failed', errors: ['a', 'b', 'c'] })
})

test('steps of another routine can be run as own steps, and a result can be turned into another', async () => {
  const inner = task('inner', async function () {
    return this.yield(task('leaf', () => 2).map((leaf) => leaf * 21))
  })
  // concat runs the steps of the inner routine as steps of the outer one, so the inner task itself
  // stays idle and refuses a yield of its own. The leaf's 2 becomes 42, and the second map reads
  // the outer task's name through this.
  const outer = task('outer', async function () {
    return this.concat(inner)
  }).map(function (result) {
    return `${this.name} ${result}`
  })
  expect(await outer.startAndWait()).toBe('outer 42')
  expect(inner.state).toBe(TaskState.Idle)
  await expect(inner.yield(task('late', () => 1))).rejects.toThrow('IllegalState')
})
