export interface LogRecord {
  /** Texts in brackets before the message. */
  tags: string[]
  /** Time of the message, as the game writes it. */
  date: string
  /** The thread or the part of the game that has written the message. */
  source: string
  /** Level in lower case, such as "warn". */
  level: string
  content: string
  /** Whole text, as the game has written it. */
  raw: string
}
