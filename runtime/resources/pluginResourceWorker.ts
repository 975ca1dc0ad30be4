import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { LauncherApp } from '../app/LauncherApp.ts'
import { createLazyWorker } from '../workers/createLazyWorker.ts'
import { kResourceWorker, type ResourceWorker } from './ResourceWorker.ts'

/** Offers the worker that reads and checks files. */
export function pluginResourceWorker(app: LauncherApp) {
  const [worker, dispose] = createLazyWorker<ResourceWorker>(
    (options) => new Worker(join(import.meta.dirname, 'workers/resourceWorker.js'), options),
    { methods: ['checksum'] },
    app.getLogger('ResourceWorker'),
    { name: 'CPUWorker' },
  )
  app.registry.register(kResourceWorker, worker)
  app.registryDisposer(dispose)
}
