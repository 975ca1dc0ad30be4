/** Gathers values and passes them on together: some time after the last one, and after the first at the latest by `limit`. */
export class AggregateExecutor<Value, Batch> {
  queue: Value[] = []
  #quiet?: NodeJS.Timeout
  #limit?: NodeJS.Timeout

  constructor(
    private readonly aggregator: (values: Value[]) => Batch,
    private readonly execute: (batch: Batch) => void,
    /** In milliseconds, like the limit. */
    readonly timeout: number,
    readonly limit = Infinity,
  ) {}

  push(value: Value) {
    this.queue.push(value)
    clearTimeout(this.#quiet)
    this.#quiet = setTimeout(() => this.flush(), this.timeout)
    if (this.limit < Infinity) this.#limit ??= setTimeout(() => this.flush(), this.limit)
  }

  /** Passes on what there is without further waiting. */
  flush() {
    clearTimeout(this.#quiet)
    clearTimeout(this.#limit)
    this.#limit = undefined
    const values = this.queue
    this.queue = []
    return this.execute(this.aggregator(values))
  }
}
