import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import type { InstallMirrors } from '../../network/download/mirrors.ts'
import type { ResolvedProcessor } from './forge/processors.ts'

/** What all installers take; each reads the fields it needs. Without mirrors, the official addresses are used. */
export interface InstallerOptions extends DownloadOptions, Partial<InstallMirrors> {
  /** "client" when left out. */
  side?: LaunchSide
  /** Maven repositories that are asked for a library before its own address. */
  mavenHost?: string[]
  /** For what is no download, such as the digest of one. */
  fetch: typeof fetch
  /** The Java runtimes that may run an installer's programs, the best first. */
  javas?: string[]
  /** What each of them is told besides, such as the proxy. */
  javaArguments?: string[]
  /** Does the work of a processor without Java's help, if it can; answers whether it has. */
  handler?(processor: ResolvedProcessor, java: string, signal: AbortSignal): Promise<boolean>
  /** Hears of trouble that an installer has overcome. */
  warn?(message: string, error?: unknown): void
}
