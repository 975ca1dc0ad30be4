/** The milliseconds between two full batches. */
const PAUSE = 20

/** Gathers values and passes them on together: some time after the last one, and after the first at the latest by `limit`. */
export class AggregateExecutor<Value, Batch> {
  readonly queue: Value[] = []
  #quiet?: NodeJS.Timeout
  #limit?: NodeJS.Timeout

  constructor(
    private readonly aggregator: (values: Value[]) => Batch,
    private readonly execute: (batch: Batch) => void,
    /** In milliseconds, like the limit. */
    readonly timeout: number,
    readonly limit = Infinity,
    /** So many values wait for no others. More are passed on one batch after the other. */
    readonly size = Infinity,
  ) {}

  push(value: Value) {
    this.queue.push(value)
    const isFull = this.queue.length >= this.size
    clearTimeout(this.#quiet)
    this.#quiet = setTimeout(() => this.#passOn(), isFull ? 0 : this.timeout)
    if (this.limit < Infinity) this.#limit ??= setTimeout(() => this.#passOn(), this.limit)
  }

  /** Waits for no more values. */
  hurry() {
    clearTimeout(this.#quiet)
    this.#passOn()
  }

  /** Passes on all that there is at once. */
  flush(size = Infinity) {
    clearTimeout(this.#quiet)
    clearTimeout(this.#limit)
    this.#limit = undefined
    return this.execute(this.aggregator(this.queue.splice(0, size)))
  }

  #passOn() {
    this.flush(this.size)
    if (this.queue.length > 0) this.#quiet = setTimeout(() => this.#passOn(), PAUSE)
  }
}
