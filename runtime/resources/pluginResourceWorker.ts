import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { createLazyWorker } from '../core/workers/createLazyWorker.ts'
import type { checksumAll } from './checksumSync.ts'
import { gatherChecksums } from './gatherChecksums.ts'
import { kResourceWorker } from './ResourceWorker.ts'

/** What the thread itself offers. */
interface ResourceThread {
  checksumAll: typeof checksumAll
}

/** Offers the worker that reads and checks files. */
export function pluginResourceWorker(app: LauncherApp) {
  const [thread, dispose] = createLazyWorker<ResourceThread>(
    (options) => new Worker(join(import.meta.dirname, 'workers/resourceWorker.js'), options),
    { methods: ['checksumAll'] },
    app.getLogger('ResourceWorker'),
    { name: 'CPUWorker' },
  )
  app.registry.register(kResourceWorker, { checksum: gatherChecksums(thread.checksumAll) })
  app.registryDisposer(dispose)
}
