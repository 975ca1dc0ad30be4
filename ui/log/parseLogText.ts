import type { LogRecord } from './LogRecord.ts'
import { parseLogLine } from './parseLogLine.ts'

/** Reads a whole log file. A message can have several lines, and starts with its tags; what stands before the first is no message. */
export function parseLogText(text: string): LogRecord[] {
  const messages: string[][] = []
  for (const line of text.split(/\r?\n/)) {
    if (line.startsWith('[')) messages.push([line])
    else messages.at(-1)?.push(line)
  }
  return messages.map((lines) => parseLogLine(lines.join('\n')))
}
