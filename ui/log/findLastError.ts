import type { LogRecord } from './LogRecord.ts'

/** So many harmless messages may follow the error that ended the game. */
const LAST_MESSAGES = 10

/** The place of the error that the log ends with; -1 when there is none. Its trace can be longer than what is seen of the log. */
export function findLastError(records: LogRecord[]): number {
  // What goes on with the message before it has no date.
  const messages = records.flatMap(({ date, level }, index) => (date ? { level, index } : [])).slice(-LAST_MESSAGES)
  return messages.findLast(({ level }) => level === 'error' || level === 'fatal')?.index ?? -1
}
