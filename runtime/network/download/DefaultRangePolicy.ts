/** A part of a file. `start` moves on with every byte written, so that the rest is always `end - start + 1`. */
export interface Range {
  start: number
  /** The last byte, itself included; -1 while the end is not known. */
  end: number
}

/** Decides into how many parts a file is split, so that they arrive side by side. */
export class DefaultRangePolicy {
  /**
   * @param rangeThreshold files up to this size stay whole, and no part is smaller
   * @param concurrency the number of parts aimed at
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
