/** How loaders tell of a mod that keeps the game from running. Of harmless conflicts between mods, they write much the same. */
const CAUSES = [
  /^[ \t]*Failure message:/im,
  /due to errors, provided by '/,
  /(?:\[|-> )[\w.-]{1,100}\.json:[\w.$]{1,100} from mod [\w-]+/,
  /from mod [\w-]+ failed injection check/,
]

/** The first line of an error, not those of its trace. */
const ERROR = /^(?![ \t]*(?:at |\.\.\. |Caused by:)).*(?:error|exception)/gim

/**
 * Where the line of a crash report begins that names the mod to blame; 0 when none does. Above it is often what all such reports
 * have. Whatever else a game has written ends with what went wrong: there, it is the last error, or else the end.
 */
export function findCause(report: string, isCrashReport: boolean): number {
  const place = CAUSES.map((cause) => report.search(cause)).find((index) => index >= 0)
  if (place !== undefined) return report.lastIndexOf('\n', place) + 1
  return isCrashReport ? 0 : ([...report.matchAll(ERROR)].at(-1)?.index ?? report.length)
}
