import { DefaultRangePolicy } from './download/DefaultRangePolicy.ts'
import type { NetworkAgent } from './NetworkAgent.ts'

/** Splits large files so that one of them takes a quarter of the connections at most. */
export class RangePolicy extends DefaultRangePolicy {
  constructor(private readonly agent: NetworkAgent) {
    super()
  }

  override getConcurrency(): number {
    return Math.max(this.agent.connectionLimit / 4, 4)
  }
}
