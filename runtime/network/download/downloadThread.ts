import { setTimeout as sleep } from 'node:timers/promises'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { getSerializedError, type SerializedError } from '../../core/errors/getSerializedError.ts'
import { noteHeard } from '../heardServers.ts'
import { NetworkAgent, type NetworkSettings } from '../NetworkAgent.ts'
import { getSecureContext } from '../ProxyConnector.ts'
import { DefaultRangePolicy } from './DefaultRangePolicy.ts'
import { downloadFiles } from './downloadFiles.ts'
import type { DownloadListener, PlainFileOptions } from './DownloadOptions.ts'

const REPORT_INTERVAL = 100

/** A worker thread that downloads files over its own connections. */
export interface DownloadThread {
  /**
   * Yields reports until every file has succeeded or failed.
   * @param known origins of servers that have just answered another thread
   */
  download(run: string, list: PlainFileOptions[], settings: NetworkSettings, known?: string[]): AsyncGenerator<DownloadReport, void>
  /** Stops the downloads of a run. Its last report follows when they have stopped. */
  abort(run: string): Promise<void>
  configure(settings: NetworkSettings): Promise<void>
  /** Closes the connections to an origin. */
  removePool(origin: string): Promise<void>
}

/** What the downloads of a thread have done since its last report. Files are given by their position in the list. */
interface DownloadReport {
  progress: Map<number, [progress: number, total: number]>
  finished: number[]
  /** Whether downloads wait for the network. */
  isWaiting: boolean
  failed: [index: number, error: SerializedError | SerializedError[]][]
  chunkSize: number
  /** URL from which the last bytes came. */
  url?: string
  /** Failed requests for the log, also if the file has arrived in the end. */
  failedRequests: string[]
  /** Open connections, by origin. */
  pools: Record<string, PoolStatus>
}

/** Creates the functions of a worker thread for downloads. */
export function createDownloadThread(userAgent: string) {
  // Created now, as it takes long, and the thread has time until the files are known.
  getSecureContext()
  const agent = new NetworkAgent(userAgent)
  // Files are not split, as there are enough of them for all connections.
  const rangePolicy = new DefaultRangePolicy(Infinity)
  const runs = new Map<string, AbortController>()

  return {
    configure: (settings: NetworkSettings) => agent.configure(settings),
    removePool: (origin: string) => agent.pools.remove(origin),
    abort: (run: string) => runs.get(run)?.abort(),

    async *download(run: string, list: PlainFileOptions[], settings: NetworkSettings, known: string[] = []): AsyncGenerator<DownloadReport, void> {
      agent.configure(settings)
      known.forEach(noteHeard)
      let report = createReport()
      const listener: DownloadListener = {
        onProgress: (index, ...progress) => void report.progress.set(index, progress),
        onData(url, chunkSize) {
          report.url = url
          report.chunkSize += chunkSize
        },
        onWaiting: () => void (report.isWaiting = true),
        onFinished: (index) => void report.finished.push(index),
        async onFailed(index, error) {
          const record = await getSerializedError(error)
          report.failed.push([index, record])
        },
      }
      const controller = new AbortController()
      runs.set(run, controller)
      const onFailedRequest = (error: Error & { url?: string }) => void report.failedRequests.push(`${error.url} ${error}`)
      const files = list.map((file) => ({ ...file, dispatcher: agent, rangePolicy, onFailedRequest }))
      const end = downloadFiles(files, () => agent.connectionLimit, controller.signal, listener).then(() => true)
      try {
        for (let isDone = false; !isDone;) {
          isDone = await Promise.race([end, sleep(REPORT_INTERVAL, false)])
          const next = { ...report, pools: agent.pools.getStatus() }
          report = createReport()
          yield next
        }
      } finally {
        runs.delete(run)
      }
    },
  }
}

const createReport = (): DownloadReport => ({ progress: new Map(), finished: [], isWaiting: false, failed: [], chunkSize: 0, failedRequests: [], pools: {} })
