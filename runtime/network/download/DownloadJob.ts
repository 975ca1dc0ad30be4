import { setTimeout as sleep } from 'node:timers/promises'
import { joinErrors } from '../../core/errors/joinErrors.ts'
import type { DefaultRangePolicy, Range } from './DefaultRangePolicy.ts'
import { getWithRange, type HeaderMetadata, type Transfer } from './getWithRange.ts'
import { isSilence } from './failingServers.ts'
import { isLost } from './waitForNetwork.ts'

/** A part fails after so many attempts in a row without new data. */
const TRIES = 3
/** Delay before the next attempt to download a part, in ms. */
const PAUSE = 1000
/** Limit for the delay that an overloaded server asks for, in ms. */
const MAX_PAUSE = 30_000
/** Status codes of a server that is overloaded for a moment, such as by several parts at once. */
const OVERLOADED = [429, 500, 502, 503, 504]

/** One attempt to download what a file lacks from one URL, in several parts at once if the server allows it. */
export class DownloadJob {
  /** Parts that are downloaded: at first a single one, without an end. It is split once the server has sent the size. */
  private ranges: Range[] = []
  private size = 0
  private acceptsRanges = false

  /**
   * @param wasAway called after a lost connection: waits for the network, and resolves with whether it was away
   * @param onProgress called with the URL after redirects; the total is 0 while unknown
   */
  constructor(
    private url: URL,
    private readonly transfer: Transfer,
    private readonly rangePolicy: DefaultRangePolicy,
    private readonly wasAway: () => Promise<boolean>,
    private readonly onProgress: (url: URL, chunkSize: number, progress: number, total: number) => void,
  ) {}

  async run(): Promise<void> {
    const [first, ...others] = await this.request(true)
    const failures = [first, ...others].filter((error) => error !== undefined)
    if (failures.length === 0) return
    if (first || this.transfer.abortSignal?.aborted) throw joinErrors(failures)
    // Only the first part arrived: some proxies forward the server's offer to send parts, but do not support it.
    await this.transfer.file.clear()
    const [failure] = await this.request(false)
    if (failure) throw failure
  }

  /** Downloads all parts. Returns the error of each: first that of the part at the beginning of the file. */
  private async request(inParts: boolean): Promise<(Error | undefined)[]> {
    const missing: Range = { start: this.transfer.file.end, end: -1 }
    this.ranges = [missing]
    const others: Promise<Error | undefined>[] = []
    const first = await this.get(this.url, missing, ({ url, size, acceptsRanges }) => {
      // An earlier request has already split the file.
      if (missing.end !== -1) return
      this.url = url
      this.size = size
      this.acceptsRanges = inParts && acceptsRanges && size > 0
      const { start } = missing
      const [part, ...parts] = this.acceptsRanges ? this.rangePolicy.computeRanges(size - start) : []
      missing.end = part ? start + part.end : size - 1
      for (const each of parts) {
        const range = { start: start + each.start, end: start + each.end }
        this.ranges.push(range)
        others.push(this.get(url, range, () => this.report(0)))
      }
    })
    return [first, ...(await Promise.all(others))]
  }

  /** Downloads a part. After a lost connection it continues there if the server sends parts, or if the file can be checked. */
  private async get(url: URL, range: Range, onHeaderMetadata: (metadata: HeaderMetadata) => void): Promise<Error | undefined> {
    const transfer = { ...this.transfer }
    const { file, abortSignal, isHurried, isPatient } = transfer
    let refusals = 0
    for (let tries = isHurried ? 1 : TRIES; ;) {
      const { start } = range
      const error: FailedRequest | undefined = await getWithRange(url, range, transfer, onHeaderMetadata, this.report)
      if (this.acceptsRanges && OVERLOADED.includes(error?.statusCode ?? 0) && ++refusals < TRIES) {
        await sleep(getPause(error!), undefined, { signal: abortSignal }).catch(() => {})
        continue
      }
      if (!error || isPatient || !isLost(error)) return error
      const hadItsTime = isSilence(error) && (isHurried || transfer.bearsSilence)
      const getsOn = this.acceptsRanges && range.start > start
      if ((await this.wasAway()) || getsOn) tries = TRIES
      else if (--tries === 0 || hadItsTime) return error
      else await sleep(PAUSE, undefined, { signal: abortSignal }).catch(() => {})
      transfer.bearsSilence = isSilence(error) && !isHurried && !getsOn
      if (this.acceptsRanges) continue
      await file.tidy()
      Object.assign(range, { start: file.end, end: -1 })
      this.size = 0
    }
  }

  private readonly report = (chunkSize: number) => {
    let missing = 0
    for (const { start, end } of this.ranges) missing += end - start + 1
    this.onProgress(this.url, chunkSize, this.size - missing, this.size)
  }
}

interface FailedRequest extends Error {
  statusCode?: number
  headers?: Record<string, string | undefined>
}

/** Delay before the next request to an overloaded server, in ms. Its header contains seconds or a date. */
function getPause({ headers }: FailedRequest): number {
  const wanted = headers?.['retry-after'] ?? ''
  const delay = Number(wanted) * 1000 || Date.parse(wanted) - Date.now()
  return delay > 0 ? Math.min(delay, MAX_PAUSE) : PAUSE
}
