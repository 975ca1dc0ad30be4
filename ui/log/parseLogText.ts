import { createLogReader } from './createLogReader.ts'
import type { LogRecord } from './LogRecord.ts'

export function parseLogText(text: string): LogRecord[] {
  const records: LogRecord[] = []
  const reader = createLogReader(records)
  reader.read(text.slice(Math.max(text.search(/^\[/m), 0)))
  reader.end()
  return records
}
