import gt from 'semver/functions/gt.js'
import rcompare from 'semver/functions/rcompare.js'
import valid from 'semver/functions/valid.js'

/** Nothing is newer than a text that is no version, nor older. */
export const isNewerVersion = (version: string, other: string) => !!valid(version) && !!valid(other) && gt(version, other)

/** Texts that are no versions count only when there is nothing else. */
export const getLatestVersion = (versions: readonly string[]): string | undefined =>
  versions.filter((version) => valid(version)).sort(rcompare)[0] ?? versions[0]
