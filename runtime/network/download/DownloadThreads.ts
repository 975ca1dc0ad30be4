import { randomUUID } from 'node:crypto'
import { dirname } from 'node:path'
import { InternalError } from '#shared/exceptions/AnyError'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { toError } from '../../core/errors/toError.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { getKnownServers, noteHeard } from '../heardServers.ts'
import { DEFAULT_CONNECTION_LIMIT, type NetworkSettings } from '../NetworkAgent.ts'
import type { DownloadFileOptions, DownloadListener, ManyFilesDownloader, PlainFileOptions } from './DownloadOptions.ts'
import type { DownloadThread } from './downloadThread.ts'
import { ChecksumValidator, isValidator, type Checksum } from './validators.ts'

/** Minimum number of files for which threads are started. With fewer, that takes longer than the download. */
const MIN_FILES = 50

/**
 * Downloads thousands of files on several threads. A single one is too slow for a fast network, and the main process has to
 * stay free for the windows.
 */
export class DownloadThreads implements ManyFilesDownloader {
  /** Running downloads by id, with their connections as last reported. */
  private readonly runs = new Map<string, { thread: DownloadThread; pools: Record<string, PoolStatus> }>()

  private settings: NetworkSettings = { connectionLimit: DEFAULT_CONNECTION_LIMIT, proxy: '' }

  /** @param warn writes to the log of the HTTP client, which sees only the requests of its own thread */
  constructor(
    private readonly threads: DownloadThread[],
    private readonly warn: (message: string) => void,
  ) {}

  /** Changes the proxy and the limit of connections, also for running downloads. */
  configure(settings: NetworkSettings) {
    this.settings = settings
    this.tellAll((thread) => thread.configure(this.getShare()))
  }

  /** The connections of each running download, by origin. */
  getStatus(): Record<string, PoolStatus>[] {
    return [...this.runs.values()].map(({ pools }) => pools)
  }

  removePool(origin: string) {
    this.tellAll((thread) => thread.removePool(origin))
  }

  prepare() {
    for (const thread of this.threads) thread.configure(this.getShare()).catch(() => {})
  }

  suits(files: DownloadFileOptions[]): boolean {
    return files.length >= MIN_FILES && files.every(({ validator }) => !isValidator(validator) || validator instanceof ChecksumValidator)
  }

  async downloadFiles(files: DownloadFileOptions[], abortSignal: AbortSignal, listener: DownloadListener): Promise<void> {
    // Only this thread knows whether the folder's disk is connected.
    if (files[0]) await makeFolder(dirname(files[0].destination))
    // With a limit of one or two connections, not every thread may have one.
    const threads = this.threads.slice(0, this.settings.connectionLimit)
    await Promise.all(
      threads.map((thread, position) => {
        const share = [...files.keys()].filter((index) => index % threads.length === position)
        return this.downloadShare(thread, files, share, abortSignal, listener)
      }),
    )
  }

  /** @param share positions of the files for this thread */
  private async downloadShare(
    thread: DownloadThread,
    files: DownloadFileOptions[],
    share: number[],
    abortSignal: AbortSignal,
    listener: DownloadListener,
  ): Promise<void> {
    const id = randomUUID()
    const run = { thread, pools: {} }
    const open = new Set(share)
    const settle = (place: number) => {
      open.delete(share[place]!)
      return share[place]!
    }
    const abort = () => void thread.abort(id).catch(() => {})
    abortSignal.addEventListener('abort', abort)
    this.runs.set(id, run)
    try {
      const options = share.map((index) => toPlainOptions(files[index]!))
      for await (const report of thread.download(id, options, this.getShare(), getKnownServers())) {
        run.pools = report.pools
        for (const [place, progress] of report.progress) listener.onProgress(share[place]!, ...progress)
        if (report.isWaiting) listener.onWaiting()
        // Without data, the URL belongs to a file that was there already.
        if (report.chunkSize > 0) noteHeard(new URL(report.url!).origin)
        if (report.url) listener.onData(report.url, report.chunkSize)
        for (const failure of report.failedRequests) this.warn(`request:error GET ${failure}`)
        for (const place of report.finished) listener.onFinished(settle(place))
        for (const [place, record] of report.failed) await listener.onFailed(settle(place), toError(record))
      }
    } catch (cause) {
      const error = new InternalError('DownloadThreadError', 'The thread that downloaded the file has ended', { cause })
      for (const index of open) await listener.onFailed(index, error)
    } finally {
      this.runs.delete(id)
      abortSignal.removeEventListener('abort', abort)
    }
  }

  /** Settings for one thread: the limit of connections is divided among all threads. */
  private getShare(): NetworkSettings {
    const { connectionLimit } = this.settings
    return { ...this.settings, connectionLimit: Math.max(1, Math.floor(connectionLimit / this.threads.length)) }
  }

  /** Calls the threads that are downloading. Idle ones get the settings with their next download. */
  private tellAll(tell: (thread: DownloadThread) => Promise<void>) {
    for (const { thread } of this.runs.values()) tell(thread).catch(() => {})
  }
}

/** Leaves out what cannot be sent to another thread. */
function toPlainOptions({ validator, ...options }: DownloadFileOptions): PlainFileOptions {
  const { url, patientUrl, destination, pendingFile, headers, expectedTotal, skipPrevalidate, skipRevalidate } = options
  const checksum = validator instanceof ChecksumValidator ? validator.checksum : (validator as Checksum | undefined)
  return { url, patientUrl, destination, pendingFile, headers, expectedTotal, skipPrevalidate, skipRevalidate, validator: checksum }
}
