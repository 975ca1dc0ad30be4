import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import type { InstallMirrors } from '../../network/download/mirrors.ts'

/** What all installers take; each reads the fields it needs. Without mirrors, the official addresses are used. */
export interface InstallerOptions extends DownloadOptions, Partial<InstallMirrors> {
  /** "client" when left out. */
  side?: LaunchSide
  /** Maven repositories that are asked for a library before its own address. */
  mavenHost?: string[]
}
