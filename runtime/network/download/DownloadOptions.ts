import type { Dispatcher } from 'undici'
import type { DefaultRangePolicy } from './DefaultRangePolicy.ts'
import type { Checksum, DownloadValidator } from './validators.ts'

/** The settings that downloads share. */
export interface DownloadOptions {
  headers?: Record<string, string>
  rangePolicy?: DefaultRangePolicy
  /** Knows the user's proxy and the limits that are set. */
  dispatcher: Dispatcher
  /** Takes over when there are very many files. */
  threads?: ManyFilesDownloader
  /** Do not look whether the file is already there. */
  skipPrevalidate?: boolean
  /** Do not check the downloaded file. */
  skipRevalidate?: boolean
}

/** The shared settings alone, out of a larger record such as an installer's options. */
export function getDownloadBaseOptions(options: DownloadOptions): DownloadOptions {
  const { headers, rangePolicy, dispatcher, threads, skipPrevalidate, skipRevalidate } = options
  return { headers, rangePolicy, dispatcher, threads, skipPrevalidate, skipRevalidate }
}

/** @param chunkSize the bytes that have just arrived */
export type ProgressController = (url: URL, chunkSize: number, progress: number, total: number) => void

export interface DownloadFileOptions extends DownloadOptions {
  /** Where to get the file; several addresses are tried in their order. */
  url: string | string[]
  /** The one of them that is waited for however long it is silent: its server knows better when to give up. */
  patientUrl?: string
  destination: string
  /** The file that is written until the download is whole. */
  pendingFile?: string
  validator?: DownloadValidator | Checksum
  progressController?: ProgressController
  abortSignal?: AbortSignal
  /** Called every second while the network is away. */
  onWaiting?: () => void
  /** The expected number of bytes. */
  expectedTotal?: number
}

/** What another thread is told of a file: it has connections of its own. */
export type PlainFileOptions = Omit<DownloadFileOptions, 'dispatcher'>

/** What is heard of many downloads; each file is named by its place in the list. */
export interface DownloadListener {
  onProgress(index: number, progress: number, total: number): void
  /** Bytes have arrived, and `onProgress` has been told of all of them. */
  onData(url: string, chunkSize: number): void
  /** Like the option of this name. */
  onWaiting(): void
  onFinished(index: number): void
  onFailed(index: number, error: unknown): void | Promise<void>
}

/** Downloads many files elsewhere than on the caller's thread. */
export interface ManyFilesDownloader {
  /** To be called before there is something to download, since getting ready takes a moment. */
  prepare(): void
  /** Whether it pays to download these files there, and whether all that belongs to them can cross to another thread. */
  suits(files: DownloadFileOptions[]): boolean
  /** Like the function of this name. */
  downloadFiles(files: DownloadFileOptions[], abortSignal: AbortSignal, listener: DownloadListener): Promise<void>
}
