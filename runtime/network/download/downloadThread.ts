import { setTimeout as sleep } from 'node:timers/promises'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { getSerializedError, type SerializedError } from '../../core/errors/getSerializedError.ts'
import { NetworkAgent, type NetworkSettings } from '../NetworkAgent.ts'
import { RangePolicy } from '../RangePolicy.ts'
import { downloadFiles } from './downloadFiles.ts'
import type { DownloadFileOptions } from './DownloadOptions.ts'

const REPORT_INTERVAL = 100

/** Downloads files on a thread of its own, with its own connections. */
export interface DownloadThread {
  /** Reports from time to time, until every file has succeeded or failed. */
  download(run: string, list: DownloadFileOptions[], settings: NetworkSettings): AsyncGenerator<DownloadReport, void>
  /** Stops the files of a run; its last report tells when they have stopped. */
  abort(run: string): Promise<void>
  configure(settings: NetworkSettings): Promise<void>
  /** Closes the connections to an origin. */
  removePool(origin: string): Promise<void>
}

/** What has happened since the last report. Files are named by their place in the list. */
export interface DownloadReport {
  progress: Map<number, [progress: number, total: number]>
  finished: number[]
  failed: [index: number, error: SerializedError | SerializedError[]][]
  chunkSize: number
  /** Where the last bytes came from. */
  url?: string
  /** The state of the connections, by origin. */
  pools: Record<string, PoolStatus>
}

/** The side of the worker thread. */
export function createDownloadThread(userAgent: string) {
  const agent = new NetworkAgent(userAgent)
  const rangePolicy = new RangePolicy(agent)
  const runs = new Map<string, AbortController>()

  return {
    configure: (settings: NetworkSettings) => agent.configure(settings),
    removePool: (origin: string) => agent.pools.remove(origin),
    abort: (run: string) => runs.get(run)?.abort(),

    async *download(run: string, list: DownloadFileOptions[], settings: NetworkSettings): AsyncGenerator<DownloadReport, void> {
      agent.configure(settings)
      const controller = new AbortController()
      runs.set(run, controller)
      let report = createReport()
      const options = list.map((file) => ({ ...file, dispatcher: agent, rangePolicy }))
      const end = downloadFiles(options, () => agent.connectionLimit, controller.signal, {
        onProgress: (index, ...progress) => void report.progress.set(index, progress),
        onData(url, chunkSize) {
          report.url = url
          report.chunkSize += chunkSize
        },
        onFinished: (index) => void report.finished.push(index),
        async onFailed(index, error) {
          const record = await getSerializedError(error)
          report.failed.push([index, record])
        },
      }).then(() => true)
      try {
        for (let isDone = false; !isDone; ) {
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

const createReport = (): DownloadReport => ({ progress: new Map(), finished: [], failed: [], chunkSize: 0, pools: {} })
