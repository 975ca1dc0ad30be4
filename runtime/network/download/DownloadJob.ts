import { setTimeout as sleep } from 'node:timers/promises'
import { joinErrors } from '../../core/errors/joinErrors.ts'
import type { DefaultRangePolicy, Range } from './DefaultRangePolicy.ts'
import { getWithRange, type HeaderMetadata, type Transfer } from './getWithRange.ts'
import { isSilence } from './silentServers.ts'
import { isLost } from './waitForNetwork.ts'

/** How often a part is asked for in a row without getting on. */
const TRIES = 3
/** Between two tries, in milliseconds. */
const PAUSE = 1000

/** One attempt to download a whole file from one address, in several parts at once when the server allows it. */
export class DownloadJob {
  /** The first part, which is open until the server has told the size of the file, and then the others. */
  private ranges: Range[] = []
  private contentLength = 0
  private acceptsRanges = false

  /**
   * @param wasAway called when a connection has failed; waits for the network, and tells whether that was the reason
   * @param onProgress called with the address after redirects; the total is 0 while it is not known
   */
  constructor(
    private url: URL,
    private readonly transfer: Transfer,
    private readonly rangePolicy: DefaultRangePolicy,
    private readonly wasAway: () => Promise<boolean>,
    private readonly onProgress: (url: URL, chunkSize: number, progress: number, total: number) => void,
  ) {}

  /** Fails with what went wrong in all of its requests. */
  async run(): Promise<void> {
    const [first, ...others] = await this.request(true)
    const failures = [first, ...others].filter((error) => error !== undefined)
    if (failures.length === 0) return
    if (first || this.transfer.abortSignal?.aborted) throw joinErrors(failures)
    // The server gives the file, but no parts of it. Some filters on the way leave that promise in its answers.
    await this.transfer.file.clear()
    const [failure] = await this.request(false)
    if (failure) throw failure
  }

  /** Answers with what went wrong in each request: in the one that asks for the file, and in those for its other parts. */
  private async request(inParts: boolean): Promise<(Error | undefined)[]> {
    const whole: Range = { start: 0, end: -1 }
    this.ranges = [whole]
    const others: Promise<Error | undefined>[] = []
    const first = await this.get(this.url, whole, ({ url, contentLength, acceptsRanges }) => {
      // It goes on after a break.
      if (whole.end !== -1) return
      this.url = url
      this.contentLength = contentLength
      this.acceptsRanges = inParts && acceptsRanges
      const parts = this.acceptsRanges ? this.rangePolicy.computeRanges(contentLength) : [{ start: 0, end: contentLength - 1 }]
      whole.end = parts[0]!.end
      for (const part of parts.slice(1)) {
        this.ranges.push(part)
        others.push(this.get(url, part, () => this.report(0)))
      }
    })
    return [first, ...(await Promise.all(others))]
  }

  /** Downloads a part. If the connection breaks, it goes on from there; a server that gives no parts has to begin again. */
  private async get(url: URL, range: Range, onHeaderMetadata: (metadata: HeaderMetadata) => void): Promise<Error | undefined> {
    const transfer = { ...this.transfer }
    const { file, abortSignal, isHurried, isPatient } = transfer
    for (let tries = isHurried ? 1 : TRIES; ;) {
      const { start } = range
      const error = await getWithRange(url, range, transfer, onHeaderMetadata, this.report)
      if (!error || isPatient || !isLost(error)) return error
      const hadItsTime = isSilence(error) && (isHurried || transfer.bearsSilence)
      const getsOn = this.acceptsRanges && range.start > start
      if ((await this.wasAway()) || getsOn) tries = TRIES
      else if (--tries === 0 || hadItsTime) return error
      else await sleep(PAUSE, undefined, { signal: abortSignal }).catch(() => {})
      transfer.bearsSilence = isSilence(error) && !isHurried && !getsOn
      if (this.acceptsRanges) continue
      await file.clear()
      Object.assign(range, { start: 0, end: -1 })
      this.contentLength = 0
    }
  }

  private readonly report = (chunkSize: number) => {
    let missing = 0
    for (const { start, end } of this.ranges) missing += end - start + 1
    this.onProgress(this.url, chunkSize, this.contentLength - missing, this.contentLength)
  }
}
