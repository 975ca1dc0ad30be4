import type { LogRecord } from './LogRecord.ts'

const HEADER = /^(?:\[[^\]]*\] *)*/

/**
 * Reads a message as the game's logger writes it, with all of its lines:
 * `[12:00:01] [Render thread/WARN]: Missing sound`, and with some mod loaders a third tag that names the logger.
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
    // Only after tags is a colon the end of the header. Programs print lines of their own between those of the logger.
    content: tags.length > 0 && rest.startsWith(':') ? rest.slice(1) : rest,
    raw: text,
  }
}
