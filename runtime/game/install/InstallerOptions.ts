import type { LaunchSide } from '#shared/launch/LaunchRequest'
import type { DownloadOptions } from '../../network/download/DownloadOptions.ts'
import type { InstallMirrors } from '../../network/download/mirrors.ts'
import type { ResolvedProcessor } from './forge/processors.ts'

/** Options for all installers, of which each uses only some. Without mirrors, the official URLs are used. */
export interface InstallerOptions extends DownloadOptions, Partial<InstallMirrors> {
  /** Whether to install for the client or the server. Default: "client". */
  side?: LaunchSide
  /** Maven repositories that are tried before a library's own URL. */
  mavenHost?: string[]
  /** Sends requests other than downloads, such as for the digest of a file. */
  fetch: typeof fetch
  /** Paths of the Java runtimes for an installer's programs, the best first. */
  javas?: string[]
  /** Arguments for every run of Java, such as the proxy. */
  javaArguments?: string[]
  /** Does the work of a processor without running it, if possible. Returns whether it is done. */
  handler?(processor: ResolvedProcessor, java: string, signal: AbortSignal): Promise<boolean>
  /** Called for problems that do not make the install fail. */
  warn?(message: string, error?: unknown): void
}
