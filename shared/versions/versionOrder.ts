import { parseVersion } from './mavenVersion.ts'

/** Replaces the game's names for unfinished versions by usual ones: "26.4-snapshot-1" becomes "26.4-alpha.1". */
export const nameStage = (version: string): string => version.replace(/-snapshot-(?=\d)/, '-alpha.').replace(/[- ]pre(?:-release )?-?(?=\d)/i, '-beta.')

/**
 * Compares versions of the game or of a mod loader. Negative if the first one is older. Unfinished versions come before the release,
 * and NeoForge's builds for a snapshot before those for the release. Older snapshots such as "24w14a" have no place in this order: they
 * count as newer than "1.21".
 */
export const compareDottedVersion = (one: string, other: string): number => parseVersion(nameStage(one)).compareTo(parseVersion(nameStage(other)))

export const compareNewestFirst = (one: string, other: string): number => compareDottedVersion(other, one)

/** Returns the newest release, or the newest version if there is no release. */
export function getLatestVersion(versions: readonly string[]): string | undefined {
  const sorted = versions.toSorted(compareNewestFirst)
  return sorted.find((version) => !/-[a-z]|^\d\dw/i.test(nameStage(version))) ?? sorted[0]
}

/** Compares versions of OptiFine, the newest first: "HD_U_I5" comes before "HD_U_I5_pre10", and that before "HD_U_I5_pre9". */
export function compareNewestOptifineFirst(one: string, other: string): number {
  const [first, second] = [one, other].map((version) => (/_pre\d+$/.test(version) ? version : `${version}_release`))
  return second!.localeCompare(first!, undefined, { numeric: true })
}
