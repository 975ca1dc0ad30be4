/** One line of the report. */
export interface Measurement {
  what: string
  ours: string
  /** What the known tool takes for the same, measured in the same run. */
  beside?: string
  goal: string
  isMet: boolean
}

/** What every "<name>.bench.ts" gives as its default export. */
export type Benchmark = () => Promise<Measurement[]>

/** The middle value, which a single slow run does not move. */
export function median(values: number[]): number {
  return [...values].sort((a, b) => a - b)[Math.floor(values.length / 2)]
}

/** Sets our times beside those of a known tool for the same work. */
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
