import type { Dispatcher } from 'undici'
import type { DefaultRangePolicy } from './DefaultRangePolicy.ts'
import type { Checksum, DownloadValidator } from './validators.ts'

/** Settings that all downloads share. */
export interface DownloadOptions {
  headers?: Record<string, string>
  rangePolicy?: DefaultRangePolicy
  /** HTTP client for downloads. Applies the user's proxy and limit of connections. */
  dispatcher: Dispatcher
  /** Downloads very many files on other threads, in place of `dispatcher`. */
  threads?: ManyFilesDownloader
  /** Download even if a good file is already there. */
  skipPrevalidate?: boolean
  /** Do not check the downloaded file. */
  skipRevalidate?: boolean
}

/** Picks the shared settings out of a larger record, such as an installer's options. */
export function getDownloadBaseOptions(options: DownloadOptions): DownloadOptions {
  const { headers, rangePolicy, dispatcher, threads, skipPrevalidate, skipRevalidate } = options
  return { headers, rangePolicy, dispatcher, threads, skipPrevalidate, skipRevalidate }
}

/** @param chunkSize bytes received since the last call */
export type ProgressController = (url: URL, chunkSize: number, progress: number, total: number) => void

export interface DownloadFileOptions extends DownloadOptions {
  /** Several URLs are tried in this order. */
  url: string | string[]
  /** The one URL without timeouts: there, the launcher itself gets the file from a friend, and knows when to give up. */
  patientUrl?: string
  destination: string
  /** Path of the incomplete file during the download. */
  pendingFile?: string
  validator?: DownloadValidator | Checksum
  progressController?: ProgressController
  abortSignal?: AbortSignal
  /** Called every second while the network is away. */
  onWaiting?: () => void
  /** Called for each failed request, also if the download goes on. */
  onFailedRequest?: (error: Error) => void
  /** Size that the file should have, in bytes. */
  expectedTotal?: number
}

/** Options that can be sent to a worker thread, which has its own connections. */
export type PlainFileOptions = Omit<DownloadFileOptions, 'dispatcher'>

/** Events of many downloads. Each `index` is a file's position in the list. */
export interface DownloadListener {
  onProgress(index: number, progress: number, total: number): void
  /** Called after `onProgress` for the same bytes. */
  onData(url: string, chunkSize: number): void
  /** Called every second while the network is away. */
  onWaiting(): void
  onFinished(index: number): void
  onFailed(index: number, error: unknown): void | Promise<void>
}

/** Downloads many files on other threads. */
export interface ManyFilesDownloader {
  /** Starts the threads. To be called before the files are known, as it takes a moment. */
  prepare(): void
  /** Whether there are enough files, and their options can be sent to another thread. */
  suits(files: DownloadFileOptions[]): boolean
  downloadFiles(files: DownloadFileOptions[], abortSignal: AbortSignal, listener: DownloadListener): Promise<void>
}
