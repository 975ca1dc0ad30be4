import { availableParallelism } from 'node:os'
import { Worker } from 'node:worker_threads'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { createLazyWorker } from '../../core/workers/createLazyWorker.ts'
import type { DownloadThread } from './downloadThread.ts'

/** Maximum number of threads for downloads. With more, the network or the disk is the limit. */
const MAX_THREADS = 3

/** Limit for new objects in each thread, in MB. With more, the received data would outgrow the processor's cache. */
const MAX_YOUNG_SIZE = 3

/**
 * Creates the threads for very many files. Each starts when it is first called.
 * @param program path of the worker's built script
 */
export function startDownloadThreads(app: Pick<LauncherApp, 'getLogger' | 'registryDisposer' | 'userAgent'>, program: string): DownloadThread[] {
  return Array.from({ length: Math.min(MAX_THREADS, availableParallelism()) }, () => {
    const [thread, dispose] = createLazyWorker<DownloadThread>(
      (options) => new Worker(program, options),
      { methods: ['download', 'abort', 'configure', 'removePool'], asyncGenerators: ['download'] },
      app.getLogger('DownloadWorker'),
      { workerData: { userAgent: app.userAgent }, resourceLimits: { maxYoungGenerationSizeMb: MAX_YOUNG_SIZE } },
    )
    app.registryDisposer(dispose)
    return thread
  })
}
