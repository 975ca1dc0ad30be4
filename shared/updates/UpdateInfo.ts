/** A release of the launcher, and how to get it. */
export interface UpdateInfo {
  name: string
  /** The release notes. */
  body: string
  date: string
  files: { name: string; url: string }[]
  /** Whether it differs from the running version. */
  newUpdate: boolean
  operation: 'asar' | 'appx' | 'autoupdater' | 'manual'
}
