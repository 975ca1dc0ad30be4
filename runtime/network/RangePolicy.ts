import { DefaultRangePolicy } from './download/DefaultRangePolicy.ts'
import type { NetworkAgent } from './NetworkAgent.ts'

/** A large file may use a quarter of the connections, and 4 in any case. */
export class RangePolicy extends DefaultRangePolicy {
  constructor(private readonly agent: NetworkAgent) {
    super()
  }

  override getConcurrency(): number {
    return Math.max(this.agent.connectionLimit / 4, 4)
  }
}
