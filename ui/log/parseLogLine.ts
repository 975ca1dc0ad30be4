import type { LogRecord } from './LogRecord.ts'

const HEADER = /^(?:\[[^\]]*\] *)*/

/**
 * Parses a message of the game's logger with all of its lines: `[12:00:01] [Render thread/WARN]: Missing sound`. Some mod loaders
 * add a third tag with the name of the logger.
 */
export function parseLogLine(text: string): LogRecord {
  const [header] = HEADER.exec(text)!
  const tags = header
    ? header
        .trimEnd()
        .slice(1, -1)
        .split(/\] *\[/)
    : []
  const [date = '', thread = '', logger] = tags
  const [name = '', level = 'info'] = thread.split('/')
  const rest = text.slice(header.length)
  return {
    tags,
    date,
    source: logger === undefined ? name : `${name}@${logger}`,
    level: level.toLowerCase(),
    // A colon ends the header only if there are tags. Lines without tags do not come from the logger.
    content: tags.length > 0 && rest.startsWith(':') ? rest.slice(1) : rest,
    raw: text,
  }
}
