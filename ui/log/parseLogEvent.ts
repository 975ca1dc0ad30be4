import type { LogRecord } from './LogRecord.ts'

/** Text sections of the message. The last one has no end if the game has ended in the middle of it. */
const SECTION = /<!\[CDATA\[([^]*?)(?:\]\]>|$)/g

/** Parses a message that the game's logger has written as XML. Its content is the text, followed by the stack trace of an error. */
export function parseLogEvent(xml: string): LogRecord {
  const attribute = (name: string) => new RegExp(`\\b${name}="(.*?)"`).exec(xml)?.[1] ?? ''
  const timestamp = Number(attribute('timestamp'))
  return {
    tags: [],
    // Format the time like the logger's plain text.
    date: timestamp ? new Date(timestamp).toLocaleTimeString('en-GB') : '',
    source: attribute('thread'),
    level: attribute('level').toLowerCase(),
    content: Array.from(xml.matchAll(SECTION), ([, text]) => text).join('\n'),
    raw: xml,
  }
}
