import type { LogRecord } from './LogRecord.ts'

/** The last one has no end when the game ended in the middle of it. */
const SECTION = /<!\[CDATA\[([^]*?)(?:\]\]>|$)/g

/** Reads a message that the game's logger wrote as XML: its text, and below it the trace of an error. */
export function parseLogEvent(xml: string): LogRecord {
  const attribute = (name: string) => new RegExp(`\\b${name}="(.*?)"`).exec(xml)?.[1] ?? ''
  const timestamp = Number(attribute('timestamp'))
  return {
    tags: [],
    // As the logger writes it in its other form.
    date: timestamp ? new Date(timestamp).toLocaleTimeString('en-GB') : '',
    source: attribute('thread'),
    level: attribute('level').toLowerCase(),
    content: Array.from(xml.matchAll(SECTION), ([, text]) => text).join('\n'),
    raw: xml,
  }
}
