import type { LogRecord } from './LogRecord.ts'

/** Number of messages at the end of a game's log in which the error is searched. Harmless messages may follow the error. */
const LAST_MESSAGES = 10

/** Matches the error that names the incompatible mod. The errors that follow from it only name parts of the game. */
const MOD_FAILED = /Mixin (?:apply|prepare) (?:for mod [\w-]+ )?failed /

/** Returns the index of the error that ended the game, or -1. An error that names a mod takes precedence. */
export function findLastError(records: LogRecord[]): number {
  // Records without a date continue the previous message.
  const messages = records.flatMap(({ date, level, content }, index) => (date ? { level, content, index } : [])).slice(-LAST_MESSAGES)
  const errors = messages.filter(({ level }) => level === 'error' || level === 'fatal')
  return (errors.findLast(({ content }) => MOD_FAILED.test(content)) ?? errors.at(-1))?.index ?? -1
}
