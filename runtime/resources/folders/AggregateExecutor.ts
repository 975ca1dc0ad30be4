/** Delay between two full batches of values, in ms. */
const PAUSE = 20

/** Collects values and passes them on in batches: `timeout` after the last value, but at most `limit` after the first. */
export class AggregateExecutor<Value, Batch> {
  readonly queue: Value[] = []
  #quiet?: NodeJS.Timeout
  #limit?: NodeJS.Timeout

  constructor(
    private readonly aggregator: (values: Value[]) => Batch,
    private readonly execute: (batch: Batch) => void,
    /** Delay after the last value, in ms. `limit` is in ms, too. */
    readonly timeout: number,
    readonly limit = Infinity,
    /** Maximum number of values in a batch. A full batch is passed on at once. */
    readonly size = Infinity,
  ) {}

  push(value: Value) {
    this.queue.push(value)
    const isFull = this.queue.length >= this.size
    clearTimeout(this.#quiet)
    this.#quiet = setTimeout(() => this.#passOn(), isFull ? 0 : this.timeout)
    if (this.limit < Infinity) this.#limit ??= setTimeout(() => this.#passOn(), this.limit)
  }

  /** Passes on the collected values without waiting for more. */
  hurry() {
    clearTimeout(this.#quiet)
    this.#passOn()
  }

  /** Passes on one batch immediately, by default with all collected values. */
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
