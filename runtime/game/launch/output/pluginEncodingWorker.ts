/*
 * Creates the worker for text encodings and registers it under `kEncodingWorker`, with its
 * disposal left to the app.
 */
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { createLazyWorker } from '../../../core/workers/createLazyWorker.ts'
import { kEncodingWorker, type EncodingWorker } from './EncodingWorker.ts'

export function pluginEncodingWorker(app: LauncherApp) {
  // `methods` names the two calls that `OutputDecoder` makes on the worker.
  const [worker, dispose] = createLazyWorker<EncodingWorker>(
    (options) => new Worker(join(import.meta.dirname, 'workers/encodingWorker.js'), options),
    { methods: ['decode', 'guessEncodingByBuffer'] },
    app.getLogger('EncodingWorker'),
  )
  app.registry.register(kEncodingWorker, worker)
  app.registryDisposer(dispose)
}
