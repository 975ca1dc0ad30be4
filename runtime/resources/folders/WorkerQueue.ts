interface WorkerQueueOptions<Job> {
  /** Maximum number of retries for a failed job. */
  retryCount: number
  shouldRetry(error: unknown): boolean
  /** Returns the delay before a retry, in ms. */
  retryAwait(retry: number): number
  /** Jobs with the same key count as equal. */
  getKey(job: Job): unknown
  merge(waiting: Job, added: Job): Job
}

interface Entry<Job> {
  job: Job
  retry: number
}

/** Runs several jobs in parallel, but never two equal ones. Merges equal jobs that are waiting. */
export class WorkerQueue<Job> {
  /** Called for each job that has failed after all retries. */
  onerror: (job: Job, error: unknown) => void = () => {}
  onidle: () => void = () => {}
  /** Waiting jobs by key, in the order of their arrival. */
  readonly #waiting = new Map<unknown, Entry<Job>>()
  readonly #running = new Set<unknown>()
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
      getKey: (job) => job,
      merge: (waiting) => waiting,
      ...options,
    }
  }

  push(job: Job) {
    if (this.#isDisposed) return
    const key = this.#options.getKey(job)
    const equal = this.#waiting.get(key)
    if (equal) equal.job = this.#options.merge(equal.job, job)
    else this.#waiting.set(key, { job, retry: 0 })
    this.#start()
  }

  dispose() {
    this.#isDisposed = true
    this.#waiting.clear()
  }

  #start() {
    for (const [key, entry] of this.#waiting) {
      if (this.#running.size >= this.workers) return
      if (this.#running.has(key)) continue
      this.#waiting.delete(key)
      void this.#run(key, entry)
    }
  }

  async #run(key: unknown, { job, retry }: Entry<Job>) {
    this.#running.add(key)
    try {
      await this.worker(job)
    } catch (error) {
      await this.#handleFailure(key, { job, retry }, error)
    }
    this.#running.delete(key)
    this.#start()
    if (!this.#running.size && !this.#isDisposed) this.onidle()
  }

  async #handleFailure(key: unknown, { job, retry }: Entry<Job>, error: unknown) {
    if (this.#isDisposed) return
    const { merge, retryCount, shouldRetry, retryAwait } = this.#options
    if (retry >= retryCount || !shouldRetry(error)) return this.onerror(job, error)
    await new Promise((resolve) => setTimeout(resolve, retryAwait(retry)))
    if (this.#isDisposed) return
    const equal = this.#waiting.get(key)
    this.#waiting.set(key, { job: equal ? merge(job, equal.job) : job, retry: retry + 1 })
  }
}
