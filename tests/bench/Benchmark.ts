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
