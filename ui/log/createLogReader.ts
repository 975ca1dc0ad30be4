import type { LogRecord } from './LogRecord.ts'
import { parseLogEvent } from './parseLogEvent.ts'
import { parseLogLine } from './parseLogLine.ts'

const EVENT_START = /^\s*<(\w+:)?Event\b/
const EVENT_END = /<\/(\w+:)?Event>\s*$/

/** Start of a message in a game's output, if that is plain text. It also ends an XML event that was never closed. */
const HEADER = /^\[[^\]]*\] *\[[^\]]*\/[A-Z]+\]/

/** Maximum number of lines in an XML event of a game's output. No stack trace is that long, so the event was never closed. */
const MAX_EVENT_LINES = 1000

/** Maximum number of lines in a message. Lines without a header belong to the previous message, which could become too long for a row. */
const MAX_LINES = 100

/** Reads one stream of a game's output, which may arrive in pieces of any size. Its messages are added to `records`. */
export function createLogReader(records: LogRecord[]) {
  let unfinishedLine = ''
  let unfinishedEvent: string[] = []
  /** Index of this stream's last message in `records`, to which the game's other stream also adds messages. */
  let last = -1
  let lines = 0

  function add(record: LogRecord) {
    last = records.push(record) - 1
    lines = 1
  }

  function addEvent() {
    add(parseLogEvent(unfinishedEvent.join('\n').trim()))
    unfinishedEvent = []
  }

  function readLine(line: string) {
    const isStart = EVENT_START.test(line)
    const isNext = isStart || HEADER.test(line) || unfinishedEvent.length === MAX_EVENT_LINES
    if (unfinishedEvent.length && isNext) addEvent()
    const previous = records[last]
    if (unfinishedEvent.length || isStart) {
      unfinishedEvent.push(line)
      if (EVENT_END.test(line)) addEvent()
    } else if (line.startsWith('[') || !previous) {
      add(parseLogLine(line))
    } else if (lines === MAX_LINES) {
      add({ ...parseLogLine(line), level: previous.level })
    } else {
      records[last] = { ...previous, content: `${previous.content}\n${line}`, raw: `${previous.raw}\n${line}` }
      lines++
    }
  }

  return {
    /** Corrects the index of the stream's last message after the oldest ones have been removed from the log. */
    drop(count: number) {
      last = Math.max(-1, last - count)
    },
    read(text: string) {
      const lines = (unfinishedLine + text).split('\n')
      unfinishedLine = lines.pop()!
      for (const line of lines) readLine(line.endsWith('\r') ? line.slice(0, -1) : line)
    },
    /** Reads the rest of the output when the game has ended, possibly in the middle of a message. */
    end() {
      if (unfinishedLine) readLine(unfinishedLine)
      unfinishedLine = ''
      if (unfinishedEvent.length) addEvent()
    },
  }
}
