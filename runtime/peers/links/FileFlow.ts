/** How long a ping or a game may wait behind files, in milliseconds. */
const MAX_WAIT = 250
/** A ping that has waited less has found a way that could carry more: far away, that takes many bytes. */
const SHORT_WAIT = 60
/** Enough to keep a slow way busy. */
const MIN_UNDER_WAY = 128 * 1024
const MAX_UNDER_WAY = 4 * 1024 * 1024

/**
 * Bytes that have been handed to a connection cannot be overtaken any more. So of all files together, only so much may be
 * under way as soon arrives. Pings and games don't ask here, and find a short queue however slow the way is.
 */
export class FileFlow {
  private limit = MIN_UNDER_WAY
  private sent = 0
  private arrived = 0
  /** The one that is out to measure the way. Once it is back, what was sent before it counts as arrived. */
  private ping?: { time: number; sent: number; underWay: number }
  private shortestPing = Infinity
  /** By how much more may be under way at most, once a ping is back. The first bytes are often faster than all that follow. */
  private growth = 1.5
  private readonly waiting: (() => void)[] = []

  constructor(private readonly sendPing: (time: number) => void) {}

  /** Sends a message as soon as there is room for it. */
  async send(size: number, send: () => void) {
    if (this.waiting.length || !this.hasRoom) await new Promise<void>((resolve) => this.waiting.push(resolve))
    try {
      send()
    } finally {
      this.sent += size
      this.goOn()
    }
  }

  /** What still waits finds its channel closed, and is given up. */
  end() {
    for (const goOn of this.waiting.splice(0)) goOn()
  }

  /** @returns whether the ping was one of these, and not one for the player to see */
  hearPing(time: number): boolean {
    const duration = performance.now() - time
    // Far away is not slow.
    this.shortestPing = Math.min(this.shortestPing, duration)
    const { ping } = this
    if (ping?.time !== time) return false
    this.ping = undefined
    this.arrived = ping.sent
    const isFull = duration - this.shortestPing > SHORT_WAIT
    if (isFull) this.growth = 1.1
    const limit = isFull ? (ping.underWay / duration) * (this.shortestPing + MAX_WAIT) : Infinity
    this.limit = Math.min(Math.max(limit, MIN_UNDER_WAY), this.growth * this.limit, MAX_UNDER_WAY)
    this.goOn()
    return true
  }

  private get underWay() {
    return this.sent - this.arrived
  }

  private get hasRoom() {
    return this.underWay < this.limit
  }

  private goOn() {
    // Half-way, so that the answer is there before all has arrived.
    if (!this.ping && this.underWay >= this.limit / 2) {
      this.ping = { time: performance.now(), sent: this.sent, underWay: this.underWay }
      this.sendPing(this.ping.time)
    }
    if (this.hasRoom) this.waiting.shift()?.()
  }
}
