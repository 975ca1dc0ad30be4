import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { ImageStorage } from '../core/media/ImageStorage.ts'
import { kGameDataPath } from '../core/registry/keys.ts'
import { createLazyWorker } from '../core/workers/createLazyWorker.ts'
import { kResourceContext } from './ResourceContext.ts'
import { spreadOverThreads, type ResourceThread } from './ResourceThreads.ts'
import { kResourceWorker, type ResourceWorker } from './ResourceWorker.ts'

/** Reading the archives of a large pack takes several times as long on one. */
const MAX_THREADS = 4

/** Offers the worker that reads and checks files, and the index of what it has read. */
export async function pluginResourceWorker(app: LauncherApp) {
  const worker = createResourceWorker(app)
  app.registry.register(kResourceWorker, worker)

  const logger = app.getLogger('ResourceContext')
  const { openResourceDatabase } = await import('./database/openResourceDatabase.ts')
  const db = await openResourceDatabase(app, logger)
  const [image, getPath] = await Promise.all([app.registry.get(ImageStorage), app.registry.get(kGameDataPath)])
  const { hash, hashAndFileType, parse } = worker
  app.registry.register(kResourceContext, {
    db,
    image,
    hash,
    hashAndFileType,
    parse,
    logger,
    root: getPath(),
    eventBus: new EventEmitter(),
    modsReadAgain: new Set(),
  })
}

function createResourceWorker(app: LauncherApp): ResourceWorker {
  const logger = app.getLogger('ResourceWorker')
  const threads = Array.from({ length: MAX_THREADS }, () => {
    const [thread, dispose] = createLazyWorker<ResourceThread>(
      (options) => new Worker(join(import.meta.dirname, 'workers/resourceWorker.js'), options),
      { methods: ['checksumAll', 'hash', 'hashAndFileType', 'parse', 'fingerprint'] },
      logger,
      { name: 'CPUWorker' },
    )
    app.registryDisposer(dispose)
    return thread
  })
  return spreadOverThreads(threads)
}
