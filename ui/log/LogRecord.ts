/** One message of a game's log. */
export interface LogRecord {
  /** What stood in brackets before the message. */
  tags: string[]
  /** When it was written, as the game puts it. */
  date: string
  /** The thread or the part of the game that wrote it. */
  source: string
  /** In small letters, such as "warn". */
  level: string
  content: string
  /** The text as the game wrote it. */
  raw: string
}
