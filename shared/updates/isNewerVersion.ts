import { coerce, gt } from 'semver'

/** Whether a version of the launcher is newer than another. Texts that are not version numbers count as newer if they differ. */
export function isNewerVersion(candidate: string, reference: string): boolean {
  const [one, other] = [candidate, reference].map((text) => coerce(text, { includePrerelease: true }))
  return one && other ? gt(one, other) : candidate !== reference
}
