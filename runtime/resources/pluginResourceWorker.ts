/*
 * Sets up the reading of mods, packs and worlds: threads that hash and parse files, and a context
 * that joins them with the resource database. The worker is registered at once, the context only
 * on demand, since it has to open the database first. Callers see a single worker, behind which
 * the calls are spread over the threads. Once the context exists, it also drops index entries of
 * removed instances.
 */
import { EventEmitter } from 'node:events'
import { join } from 'node:path'
import { Worker } from 'node:worker_threads'
import { InstanceServiceKey } from '#shared/services/keys'
import type { LauncherApp } from '../core/LauncherApp.ts'
import { ImageStorage } from '../core/media/ImageStorage.ts'
import { kGameDataPath } from '../core/registry/keys.ts'
import { kFindService } from '../core/services/findService.ts'
import { whenFirstPageShown } from '../core/whenFirstPageShown.ts'
import { createLazyWorker } from '../core/workers/createLazyWorker.ts'
import { isUnderDomainedPath } from './database/isUnderDomainedPath.ts'
import { getDomainedPath } from './files.ts'
import { kResourceContext, type ResourceContext, type ResourceEvents } from './ResourceContext.ts'
import { spreadOverThreads, type ResourceThread } from './ResourceThreads.ts'
import { kResourceWorker, type ResourceWorker } from './ResourceWorker.ts'

/** Maximum number of threads that read mods, packs and worlds. With a single one, a large modpack takes several times as long. */
const MAX_THREADS = 4

export function pluginResourceWorker(app: LauncherApp) {
  const worker = createResourceWorker(app)
  app.registry.register(kResourceWorker, worker)
  app.registry.registerOnDemand(kResourceContext, () => createResourceContext(app, worker))
  // Asks for the context even if nobody else has, so that it is built after the first page is
  // shown instead of delaying that page.
  void whenFirstPageShown(app).then(() => app.registry.get(kResourceContext))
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

async function createResourceContext(app: LauncherApp, { hash, hashAndFileType, parse }: ResourceWorker): Promise<ResourceContext> {
  const logger = app.getLogger('ResourceContext')
  // The database modules are imported here, so they are loaded only when a context is built.
  const [{ openResourceDatabase }, { gatherWrites }, images, getPath] = await Promise.all([
    import('./database/openResourceDatabase.ts'),
    import('./database/gatherWrites.ts'),
    app.registry.get(ImageStorage),
    app.registry.get(kGameDataPath),
  ])
  const db = await openResourceDatabase(app, logger)
  const context: ResourceContext = {
    db,
    writeSoon: gatherWrites(db, logger),
    hash,
    hashAndFileType,
    // Adds the folder of the image storage, so that users of the context pass nothing but the
    // request.
    parse: (request) => parse(request, images.root),
    logger,
    root: getPath(),
    // Every watched folder adds a listener, so Node's warning about leaks would be false.
    eventBus: new EventEmitter<ResourceEvents>().setMaxListeners(0),
    contentsReadAgain: new Set(),
  }
  // Not awaited: the context is usable before the instance service is found, and a failure there
  // is logged without making the context fail.
  forgetRemovedInstances(app, context).catch(logger.warn)
  return context
}

async function forgetRemovedInstances(app: LauncherApp, { db, root, logger }: ResourceContext) {
  const findService = await app.registry.get(kFindService)
  const instances = await (await findService(InstanceServiceKey)).getSharedInstancesState()
  instances.subscribe('instanceRemove', (path) => {
    // The index stores paths in the form that `getDomainedPath` gives, so the instance's path is
    // converted before its entries are matched.
    db.deleteFrom('snapshots')
      .where(isUnderDomainedPath(getDomainedPath(path, root)))
      .execute()
      .catch(logger.warn)
  })
}
