import gt from 'semver/functions/gt.js'
import rcompare from 'semver/functions/rcompare.js'
import valid from 'semver/functions/valid.js'
import { compareDottedVersion } from '#shared/versions/compareDottedVersion'

/** Nothing is newer than a text that is no version, nor older. */
const isNewerVersion = (version: string, other: string) => !!valid(version) && !!valid(other) && gt(version, other)

/** For sorting. Some versions have four numbers, which is one too many for the usual order. */
export function compareNewestFirst(version: string, other: string): number {
  if (isNewerVersion(version, other)) return -1
  return isNewerVersion(other, version) ? 1 : compareDottedVersion(other, version)
}

/** Texts that are no versions count only when there is nothing else. */
export const getLatestVersion = (versions: readonly string[]): string | undefined =>
  versions.filter((version) => valid(version)).sort(rcompare)[0] ?? versions[0]
