import { createLogReader } from './createLogReader.ts'
import type { LogRecord } from './LogRecord.ts'

/** Reads a whole log file. What stands before its first message is left out. */
export function parseLogText(text: string): LogRecord[] {
  const records: LogRecord[] = []
  const reader = createLogReader(records)
  reader.read(text.slice(Math.max(text.search(/^\[/m), 0)))
  reader.end()
  return records
}
