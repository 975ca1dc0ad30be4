/** Minimum time between two values that are passed on, in ms. */
const INTERVAL = 1500

/** Passes on a friend's first value at once, and then the latest of each interval. A friend could send hundreds a second. */
export class Throttle<Value> {
  private latest?: { value: Value }
  private pause?: NodeJS.Timeout

  constructor(private readonly follow: (value: Value) => void) {}

  hear(value: Value) {
    this.latest = { value }
    if (!this.pause) this.goOn()
  }

  end() {
    clearTimeout(this.pause)
  }

  private goOn() {
    const { latest } = this
    this.latest = undefined
    this.pause = latest && setTimeout(() => this.goOn(), INTERVAL)
    if (latest) this.follow(latest.value)
  }
}
