import type { Logger } from '../../core/logs/Logger.ts'
import { AggregateExecutor } from '../folders/AggregateExecutor.ts'
import { forEachWithoutBlocking } from '../forEachWithoutBlocking.ts'
import type { ResourceDatabase } from './ResourceDatabase.ts'

export type Write = (db: ResourceDatabase) => Promise<unknown>

/** Time that a write to the database waits for others, in ms. */
const DELAY = 100

/**
 * Returns a function that queues writes to the database, and runs them in a common transaction. One for each file would take
 * several times as long, and block the main process. The error of one write is logged and does not affect the others.
 */
export function gatherWrites(db: ResourceDatabase, logger: Logger): (write: Write) => void {
  const run = (writes: Write[]) => db.transaction().execute((transaction) => forEachWithoutBlocking(writes, (write) => write(transaction).catch(logger.error)))
  const waiting = new AggregateExecutor<Write, Write[]>(
    (writes) => writes,
    (writes) => void run(writes).catch(logger.error),
    DELAY,
    DELAY,
  )
  return (write) => waiting.push(write)
}
