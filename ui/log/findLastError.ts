import type { LogRecord } from './LogRecord.ts'

/** So many harmless messages may follow the error that ended the game. */
const LAST_MESSAGES = 10

/** This names the mod that does not fit into the game. The errors that follow from it only name parts of the game. */
const MOD_FAILED = /Mixin (?:apply|prepare) (?:for mod [\w-]+ )?failed /

/** The place of the error that the log ends with, or of the one that led to it; -1 when there is none. Its trace can be longer than what is seen of the log. */
export function findLastError(records: LogRecord[]): number {
  // What goes on with the message before it has no date.
  const messages = records.flatMap(({ date, level, content }, index) => (date ? { level, content, index } : [])).slice(-LAST_MESSAGES)
  const errors = messages.filter(({ level }) => level === 'error' || level === 'fatal')
  return (errors.findLast(({ content }) => MOD_FAILED.test(content)) ?? errors.at(-1))?.index ?? -1
}
