export interface WorkerQueueOptions<Job> {
  /** How often a job that failed may be tried again. */
  retryCount: number
  shouldRetry(error: unknown): boolean
  /** The milliseconds before a further try. */
  retryAwait(retry: number): number
  isEqual(a: Job, b: Job): boolean
  /** Makes one job of two equal ones. */
  merge(waiting: Job, added: Job): Job
}

interface Entry<Job> {
  job: Job
  retry: number
}

/** Works on several jobs at once, but never on two equal ones, and only once on those that came while it was busy. */
export class WorkerQueue<Job> {
  /** Hears of jobs that have failed for good. */
  onerror: (job: Job, error: unknown) => void = () => {}
  #waiting: Entry<Job>[] = []
  readonly #running = new Set<Job>()
  #isDisposed = false
  readonly #options: WorkerQueueOptions<Job>

  constructor(
    private readonly worker: (job: Job) => Promise<unknown>,
    private readonly workers: number,
    options: Partial<WorkerQueueOptions<Job>> = {},
  ) {
    this.#options = {
      retryCount: 3,
      shouldRetry: () => true,
      retryAwait: (retry) => 1000 * 2 ** retry,
      isEqual: (a, b) => a === b,
      merge: (waiting) => waiting,
      ...options,
    }
  }

  push(job: Job) {
    if (this.#isDisposed) return
    const { isEqual, merge } = this.#options
    const equal = this.#waiting.find((entry) => isEqual(entry.job, job))
    if (equal) equal.job = merge(equal.job, job)
    else this.#waiting.push({ job, retry: 0 })
    this.#start()
  }

  dispose() {
    this.#isDisposed = true
    this.#waiting = []
  }

  #start() {
    while (this.#running.size < this.workers) {
      const next = this.#waiting.findIndex(({ job }) => !this.#isRunning(job))
      if (next === -1) return
      const [entry] = this.#waiting.splice(next, 1)
      void this.#run(entry)
    }
  }

  #isRunning(job: Job) {
    for (const running of this.#running) if (this.#options.isEqual(running, job)) return true
    return false
  }

  async #run({ job, retry }: Entry<Job>) {
    this.#running.add(job)
    try {
      await this.worker(job)
    } catch (error) {
      await this.#handleFailure({ job, retry }, error)
    }
    this.#running.delete(job)
    this.#start()
  }

  async #handleFailure({ job, retry }: Entry<Job>, error: unknown) {
    if (this.#isDisposed) return
    const { retryCount, shouldRetry, retryAwait } = this.#options
    if (retry >= retryCount || !shouldRetry(error)) return this.onerror(job, error)
    await new Promise((resolve) => setTimeout(resolve, retryAwait(retry)))
    if (!this.#isDisposed) this.#waiting.push({ job, retry: retry + 1 })
  }
}
