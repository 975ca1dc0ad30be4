/** Messages of loaders about a mod that prevents the game from running. Messages about harmless conflicts are similar, and must not match. */
const CAUSES = [
  /^[ \t]*Failure message:/im,
  /due to errors, provided by '/,
  /(?:\[|-> )[\w.-]{1,100}\.json:[\w.$]{1,100} from mod [\w-]+/,
  /from mod [\w-]+ failed injection check/,
]

/** First line of an error, without the lines of its stack trace. */
const ERROR = /^(?![ \t]*(?:at |\.\.\. |Caused by:)).*(?:error|exception)/gim

/**
 * Returns the index of the line that names the mod at fault. Without such a line, a crash report is shown from its start, and other
 * output from its last error or its end.
 */
export function findCause(report: string, isCrashReport: boolean): number {
  const place = CAUSES.map((cause) => report.search(cause)).find((index) => index >= 0)
  if (place !== undefined) return report.lastIndexOf('\n', place) + 1
  return isCrashReport ? 0 : ([...report.matchAll(ERROR)].at(-1)?.index ?? report.length)
}
