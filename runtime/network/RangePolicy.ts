import { DefaultRangePolicy } from './download/DefaultRangePolicy.ts'
import type { NetworkAgent } from './NetworkAgent.ts'

/** Splits a large download into parts: at most as many as a quarter of the allowed connections, or 4 if that is more. */
export class RangePolicy extends DefaultRangePolicy {
  constructor(private readonly agent: NetworkAgent) {
    super()
  }

  override getConcurrency(): number {
    return Math.max(this.agent.connectionLimit / 4, 4)
  }
}
