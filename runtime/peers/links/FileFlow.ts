/** How long the data of games may wait behind files, in ms. */
const MAX_WAIT = 200
/** Delay of messages behind others, in ms, below which the connection is not full yet, and more bytes may be under way. */
const SHORT_WAIT = 60
/** Number of bytes of files that may always be under way: enough to keep a slow connection busy. */
const MIN_UNDER_WAY = 128 * 1024
const MAX_UNDER_WAY = 4 * 1024 * 1024
/** Factor by which the estimated speed may drop from one measurement to the next. A busy machine often answers late. */
const SLOWDOWN = 0.9

/**
 * Limits how many bytes of files are under way to a friend at a time. Nothing can overtake bytes that the WebRTC library has got,
 * so pings and the data of games would wait behind them.
 */
export class FileFlow {
  private limit = MIN_UNDER_WAY
  /** Parts of files that the friend's launcher has not confirmed, each with the number of bytes under way once it had been sent. */
  private readonly messages: { size: number; time: number; underWay: number }[] = []
  private underWay = 0
  /** Estimated speed of the connection, in bytes per ms. */
  private speed = 0
  private measuredAt = 0
  private shortestTime = Infinity
  /** Factor by which `limit` may grow with each measurement of the speed. The first bytes are often faster than all that follow. */
  private growth = 1.5
  private readonly waiting: (() => void)[] = []

  /** Sends a part of a file as soon as the limit allows it. */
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

  /** Called when the connection has closed. Sends all waiting messages, which fails, so that their streams end. */
  end() {
    for (const goOn of this.waiting.splice(0)) goOn()
  }

  /** Called when the friend's launcher has confirmed `count` more messages. Pings would not do: a browser lets them overtake files. */
  hearOfArrival(count: number) {
    const arrived = this.messages.splice(0, count)
    const last = arrived.at(-1)
    if (!last) return
    for (const { size } of arrived) this.underWay -= size
    this.measure(last)
    this.goOn()
  }

  /** Measures the speed once per round trip. Messages from before the last measurement would only repeat its result. */
  private measure({ time, underWay }: { time: number; underWay: number }) {
    if (time < this.measuredAt) return
    this.measuredAt = performance.now()
    const duration = this.measuredAt - time
    // The shortest time is the distance to the friend. Only what exceeds it is a delay.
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
