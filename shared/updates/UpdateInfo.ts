/** A release of the launcher, and the way to install it. */
export interface UpdateInfo {
  name: string
  /** Release notes of the launcher's new version. */
  body: string
  date: string
  files: { name: string; url: string }[]
  /** Whether the release differs from the running version. */
  newUpdate: boolean
  operation: 'asar' | 'appx' | 'autoupdater' | 'manual'
}
