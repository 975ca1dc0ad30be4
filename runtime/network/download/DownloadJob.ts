import type { DefaultRangePolicy, Range } from './DefaultRangePolicy.ts'
import type { ProgressController } from './DownloadOptions.ts'
import { getWithRange, type HeaderMetadata, type Transfer } from './getWithRange.ts'

/** Requests once what a file lacks from one URL, in several parts at once if the server allows it. */
export class DownloadJob {
  /** URL of the file after redirects. */
  private url: URL

  /**
   * @param rangePolicy splits the file into parts; absent after a failure, as some servers refuse several parts at once
   * @param onProgress called with the URL after redirects
   */
  constructor(
    private readonly source: string,
    private readonly transfer: Transfer,
    private readonly rangePolicy: DefaultRangePolicy | undefined,
    private readonly onProgress?: ProgressController,
  ) {
    this.url = new URL(source)
  }

  /** @param needsWhole whether to request the whole file, for servers and proxies that refuse to send parts */
  async run(needsWhole = false): Promise<void> {
    const ranges = needsWhole ? [{ start: 0, end: -1 }] : this.transfer.file.missing
    const outcomes = await Promise.all(ranges.map(this.get))
    const failure = outcomes.flat().find((error) => error !== undefined)
    if (failure) throw failure
  }

  /** Requests a part. If its end is unknown, it is split once the server has sent the size. Returns the error of each part. */
  private readonly get = async (range: Range): Promise<(Error | undefined)[]> => {
    const others: Promise<(Error | undefined)[]>[] = []
    const onHeaderMetadata = (metadata: HeaderMetadata) => {
      this.url = metadata.url
      if (range.end === -1) others.push(...this.split(range, metadata).map(this.get))
      else this.report(0)
    }
    const first = await getWithRange(this.url, range, this.transfer, onHeaderMetadata, this.report)
    return [first, ...(await Promise.all(others)).flat()]
  }

  /** Splits the rest of the file. Returns the new parts. */
  private split(first: Range, { size, acceptsRanges }: HeaderMetadata): Range[] {
    const { start } = first
    const isContinuable = acceptsRanges && size > 0
    const [part, ...parts] = (isContinuable && this.rangePolicy?.computeRanges(size - start)) || []
    first.end = part ? start + part.end : size - 1
    const others = parts.map((each) => ({ start: start + each.start, end: start + each.end }))
    this.transfer.file.expect([first, ...others], size, isContinuable ? this.source : undefined)
    return others
  }

  private readonly report = (chunkSize: number) => {
    const { progress, total } = this.transfer.file
    this.onProgress?.(this.url, chunkSize, progress, total)
  }
}
