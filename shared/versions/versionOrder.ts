import { parseVersion } from './mavenVersion.ts'

/** What the game calls a version before it is finished, as others number it: "26.4-snapshot-1" is "26.4-alpha.1". */
export const nameStage = (version: string): string => version.replace(/-snapshot-(?=\d)/, '-alpha.').replace(/[- ]pre(?:-release )?-?(?=\d)/i, '-beta.')

/**
 * The order of all versions of the game and of mod loaders, whichever form they have: negative when the first one is older.
 * What is not finished comes before what is, and the builds of NeoForge for a snapshot before those for the release.
 */
export const compareDottedVersion = (one: string, other: string): number => parseVersion(nameStage(one)).compareTo(parseVersion(nameStage(other)))

export const compareNewestFirst = (one: string, other: string): number => compareDottedVersion(other, one)

/** The newest one that is finished, or the newest of all where none is. */
export function getLatestVersion(versions: readonly string[]): string | undefined {
  const sorted = versions.toSorted(compareNewestFirst)
  return sorted.find((version) => !/-[a-z]|^\d\dw/i.test(nameStage(version))) ?? sorted[0]
}

/** The order of OptiFine's versions, which have letters of their own: "HD_U_I5" comes before "HD_U_I5_pre10", and that before "HD_U_I5_pre9". */
export function compareNewestOptifineFirst(one: string, other: string): number {
  const [first, second] = [one, other].map((version) => (/_pre\d+$/.test(version) ? version : `${version}_release`))
  return second!.localeCompare(first!, undefined, { numeric: true })
}
