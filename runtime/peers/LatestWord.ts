/** In milliseconds. */
const INTERVAL = 1500

/**
 * Follows what a friend says over and over: the first word at once, and then the latest of each interval. Somebody could say
 * another a hundred times a second, and all windows would have to keep up.
 */
export class LatestWord<Word> {
  private latest?: { word: Word }
  private pause?: NodeJS.Timeout

  constructor(private readonly follow: (word: Word) => void) {}

  hear(word: Word) {
    this.latest = { word }
    if (!this.pause) this.goOn()
  }

  end() {
    clearTimeout(this.pause)
  }

  private goOn() {
    const { latest } = this
    this.latest = undefined
    this.pause = latest && setTimeout(() => this.goOn(), INTERVAL)
    if (latest) this.follow(latest.word)
  }
}
