export interface LogRecord {
  /** Texts in brackets before the message, such as its time and thread. */
  tags: string[]
  /** Time of the message, in the format of the game. */
  date: string
  /** The thread or the part of the game that has written the message. */
  source: string
  /** Level of the message in lower case, such as "warn". */
  level: string
  content: string
  /** The whole message, as the game has written it. */
  raw: string
}
