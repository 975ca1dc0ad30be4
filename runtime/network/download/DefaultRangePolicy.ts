/** Bytes of a file that are still to be downloaded. `start` advances with every byte received. */
export interface Range {
  start: number
  /** Position of the range's last byte in the file; -1 while unknown. */
  end: number
}

/** Splits a file into parts that are downloaded at the same time. */
export class DefaultRangePolicy {
  /**
   * @param rangeThreshold minimum size of a part, in bytes. Smaller files are not split
   * @param concurrency the desired number of parts
   */
  constructor(
    readonly rangeThreshold = 2 * 1024 * 1024,
    readonly concurrency = 4,
  ) {}

  getConcurrency(): number {
    return this.concurrency
  }

  computeRanges(total: number): Range[] {
    const size = Math.max(this.rangeThreshold, Math.floor(total / this.getConcurrency()))
    const count = total <= this.rangeThreshold ? 1 : Math.floor(total / size)
    const ranges = Array.from({ length: count }, (_, index) => ({ start: index * size, end: (index + 1) * size - 1 }))
    ranges.at(-1)!.end = total - 1
    return ranges
  }
}
