import { joinErrors } from '../../core/errors/joinErrors.ts'
import type { DefaultRangePolicy, Range } from './DefaultRangePolicy.ts'
import { getWithRange, type Transfer } from './getWithRange.ts'

/** One attempt to download a whole file from one address, in several parts at once when the server allows it. */
export class DownloadJob {
  /** The first part, which is open until the server has told the size of the file, and then the others. */
  private ranges: Range[] = []
  private contentLength = 0

  /** @param onProgress called with the address after redirects; the total is 0 while it is not known */
  constructor(
    private url: URL,
    private readonly transfer: Transfer,
    private readonly rangePolicy: DefaultRangePolicy,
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
    this.ranges = [{ start: 0, end: -1 }]
    const others: Promise<Error | undefined>[] = []
    const first = await getWithRange(
      this.url,
      this.ranges[0]!,
      this.transfer,
      ({ url, contentLength, acceptsRanges }) => {
        this.url = url
        this.contentLength = contentLength
        const parts = inParts && acceptsRanges ? this.rangePolicy.computeRanges(contentLength) : [{ start: 0, end: contentLength - 1 }]
        this.ranges[0]!.end = parts[0]!.end
        for (const part of parts.slice(1)) {
          this.ranges.push(part)
          others.push(getWithRange(url, part, this.transfer, () => this.report(0), this.report))
        }
      },
      this.report,
    )
    return [first, ...(await Promise.all(others))]
  }

  private readonly report = (chunkSize: number) => {
    let missing = 0
    for (const { start, end } of this.ranges) missing += end - start + 1
    this.onProgress(this.url, chunkSize, this.contentLength - missing, this.contentLength)
  }
}
