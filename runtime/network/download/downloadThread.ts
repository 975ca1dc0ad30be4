import { setTimeout as sleep } from 'node:timers/promises'
import type { PoolStatus } from '#shared/network/PoolStatus'
import { getSerializedError, type SerializedError } from '../../core/errors/getSerializedError.ts'
import { noteHeard } from '../heardServers.ts'
import type { NetworkSettings } from '../NetworkAgent.ts'
import type { DownloadListener, PlainFileOptions } from './DownloadOptions.ts'
import type { FullDownloads } from './FullDownloads.ts'
import { PlainDownloads } from './PlainDownloads.ts'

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
  /** Open connections, by origin. */
  pools: Record<string, PoolStatus>
}

/** Creates the functions of a worker thread for downloads. */
export function createDownloadThread(userAgent: string) {
  let settings: NetworkSettings = { connectionLimit: 1, proxy: '' }
  const runs = new Map<string, { controller: AbortController; plain: PlainDownloads }>()
  let full: FullDownloads | undefined

  /** Loads `FullDownloads` on demand: it is far more code than plain downloads need, and is rarely used. */
  async function loadFullDownloads(): Promise<FullDownloads> {
    const module = await import('./FullDownloads.ts')
    full ??= new module.FullDownloads(userAgent)
    full.agent.configure(settings)
    return full
  }

  return {
    configure(changed: NetworkSettings) {
      settings = changed
      full?.agent.configure(changed)
    },
    async removePool(origin: string) {
      for (const { plain } of runs.values()) plain.closeConnections(origin)
      await full?.agent.pools.remove(origin)
    },
    abort: (run: string) => runs.get(run)?.controller.abort(),

    async *download(run: string, list: PlainFileOptions[], current: NetworkSettings, known: string[] = []): AsyncGenerator<DownloadReport, void> {
      this.configure(current)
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
      const begin = performance.now()
      const wasAway = async (file: PlainFileOptions) => (await loadFullDownloads()).wasAway(file, begin, controller.signal, listener.onWaiting)
      const plain = new PlainDownloads(list, () => ({ ...settings, userAgent }), controller.signal, listener, wasAway)
      runs.set(run, { controller, plain })

      async function downloadAll() {
        const left = await plain.run()
        if (left.length === 0) return
        await (
          await loadFullDownloads()
        ).run(
          left.map((index) => list[index]!),
          controller.signal,
          {
            onProgress: (place, ...progress) => listener.onProgress(left[place]!, ...progress),
            onData: listener.onData,
            onWaiting: listener.onWaiting,
            onFinished: (place) => listener.onFinished(left[place]!),
            onFailed: (place, error) => listener.onFailed(left[place]!, error),
          },
        )
      }

      const end = downloadAll().then(() => true)
      try {
        for (let isDone = false; !isDone;) {
          isDone = await Promise.race([end, sleep(REPORT_INTERVAL, false)])
          const next = { ...report, pools: { ...plain.getStatus(), ...full?.agent.pools.getStatus() } }
          report = createReport()
          yield next
        }
      } finally {
        runs.delete(run)
      }
    },
  }
}

const createReport = (): DownloadReport => ({ progress: new Map(), finished: [], isWaiting: false, failed: [], chunkSize: 0, pools: {} })
