/** How long a game may wait behind files, in milliseconds. */
const MAX_WAIT = 200
/** Bytes that have waited less have found a way that could carry more: far away, that takes many bytes. */
const SHORT_WAIT = 60
/** Enough to keep a slow way busy. */
const MIN_UNDER_WAY = 128 * 1024
const MAX_UNDER_WAY = 4 * 1024 * 1024
/** What is left of the way's speed at least, from one time that it is measured to the next: a busy machine often answers late. */
const SLOWDOWN = 0.9

/**
 * Bytes that have been handed to a connection cannot be overtaken any more. So of all files together, only so much may be
 * under way as soon arrives. Pings and games don't ask here, and find a short queue however slow the way is.
 */
export class FileFlow {
  private limit = MIN_UNDER_WAY
  /** All messages that the other side has yet to confirm, with what was under way once they had left. */
  private readonly messages: { size: number; time: number; underWay: number }[] = []
  private underWay = 0
  /** In bytes for each millisecond. */
  private speed = 0
  private measuredAt = 0
  private shortestTime = Infinity
  /** By how much more may be under way at most, once something has arrived. The first bytes are often faster than all that follow. */
  private growth = 1.5
  private readonly waiting: (() => void)[] = []

  /** Sends a message as soon as there is room for it. */
  async send(size: number, send: () => void) {
    if (this.waiting.length || !this.hasRoom) await new Promise<void>((resolve) => this.waiting.push(resolve))
    try {
      send()
      this.underWay += size
      this.messages.push({ size, time: performance.now(), underWay: this.underWay })
    } finally {
      this.goOn()
    }
  }

  /** What still waits finds its channel closed, and is given up. */
  end() {
    for (const goOn of this.waiting.splice(0)) goOn()
  }

  /** The other side has got so many more messages. Only they tell of the way: in a browser's connection, pings pass by files. */
  hearOfArrival(count: number) {
    const arrived = this.messages.splice(0, count)
    const last = arrived.at(-1)
    if (!last) return
    for (const { size } of arrived) this.underWay -= size
    this.measure(last)
    this.goOn()
  }

  /** Measures the way once in each round trip: whatever left before the last time tells the same again. */
  private measure({ time, underWay }: { time: number; underWay: number }) {
    if (time < this.measuredAt) return
    this.measuredAt = performance.now()
    const duration = this.measuredAt - time
    // Far away is not slow.
    this.shortestTime = Math.min(this.shortestTime, duration)
    const isFull = duration - this.shortestTime > SHORT_WAIT
    if (isFull) this.growth = 1.1
    this.speed = Math.max(underWay / duration, SLOWDOWN * this.speed)
    const limit = isFull ? this.speed * (this.shortestTime + MAX_WAIT) : Infinity
    this.limit = Math.min(Math.max(limit, MIN_UNDER_WAY), this.growth * this.limit, MAX_UNDER_WAY)
  }

  private get hasRoom() {
    return this.underWay < this.limit
  }

  private goOn() {
    if (this.hasRoom) this.waiting.shift()?.()
  }
}
