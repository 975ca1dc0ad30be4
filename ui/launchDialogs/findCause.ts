/** How loaders tell of a mod that keeps the game from running. Of harmless conflicts between mods, they write much the same. */
const CAUSES = [
  /^[ \t]*Failure message:/im,
  /due to errors, provided by '/,
  /(?:\[|-> )[\w.-]{1,100}\.json:[\w.$]{1,100} from mod [\w-]+/,
  /from mod [\w-]+ failed injection check/,
]

/** Where the line of a crash report begins that names the mod to blame; 0 when none does. Above it is often what all such reports have. */
export function findCause(report: string): number {
  const place = CAUSES.map((cause) => report.search(cause)).find((index) => index >= 0) ?? 0
  return report.lastIndexOf('\n', place) + 1
}
