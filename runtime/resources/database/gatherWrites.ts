import type { Logger } from '../../core/logs/Logger.ts'
import { AggregateExecutor } from '../folders/AggregateExecutor.ts'
import { inTurns } from '../inTurns.ts'
import type { ResourceDatabase } from './ResourceDatabase.ts'

export type Write = (db: ResourceDatabase) => Promise<unknown>

/** How long the first of several writes waits for others, in milliseconds. */
const DELAY = 100

/**
 * For what is found in files: makes one transaction of all writes of a moment. One for each file would take several times as
 * long, and keep the main process from its windows. A write that fails is told and costs itself alone.
 */
export function gatherWrites(db: ResourceDatabase, logger: Logger): (write: Write) => void {
  const run = (writes: Write[]) => db.transaction().execute((transaction) => inTurns(writes, (write) => write(transaction).catch(logger.error)))
  const waiting = new AggregateExecutor<Write, Write[]>(
    (writes) => writes,
    (writes) => void run(writes).catch(logger.error),
    DELAY,
    DELAY,
  )
  return (write) => waiting.push(write)
}
