/** One result of a benchmark, which is a line of the report. */
export interface Measurement {
  what: string
  ours: string
  /** Result to compare with, such as that of another tool for the same work, measured in the same run. */
  beside?: string
  goal: string
  isMet: boolean
}

/** Type of the default export in every `<name>.bench.ts`. */
export type Benchmark = () => Promise<Measurement[]>

/** Returns the median of measured values, on which a single slow run has little influence. */
export function median(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

/**
 * Compares the launcher with another tool at the same work.
 * @param ours durations with the launcher, in ms; `theirs` are those with the tool
 */
export function compare(what: string, ours: number[], tool: string, theirs: number[], mostTimes: number): Measurement {
  const ratio = median(ours) / median(theirs)
  return {
    what,
    ours: `${Math.round(median(ours))} ms`,
    beside: `${Math.round(median(theirs))} ms with ${tool} (${ratio.toFixed(2)} times)`,
    goal: `at most ${mostTimes} times`,
    isMet: ratio <= mostTimes,
  }
}
