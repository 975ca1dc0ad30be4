import { Mutex } from 'async-mutex'
import { AnyError } from '#shared/exceptions/AnyError'
import type { ResourceDomain } from '#shared/resources/Resource'
import { ResourceState } from '#shared/state/ResourceState'
import { handleOnlyNotFound } from '../../files/presence.ts'
import { isInside } from '../../files/resolveInside.ts'
import { isUnderDomainedPath } from '../database/isUnderDomainedPath.ts'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { getDomainedPath, getFile, getFiles } from '../files.ts'
import { isWorthReadingAgain, readMetadata } from '../metadataStore.ts'
import type { ResourceContext, ResourceMetadataUpdate } from '../ResourceContext.ts'
import type { StoredMetadata } from '../resources.ts'
import { deleteSnapshots, findSnapshots } from '../snapshots.ts'
import { toError } from '../toError.ts'
import { createWatcher } from './createWatcher.ts'
import { createWorkerQueue } from './createWorkerQueue.ts'
import { FolderMirror, isUnchanged } from './FolderMirror.ts'
import { readResource } from './readResource.ts'
import type { JobRunner, ResourceJob, ResourceWatcher } from './ResourceWatcher.ts'

/** So long nothing may have happened to a file or a folder before it is taken for finished. */
const SETTLE_DELAY = 500

/**
 * Mirrors the files of a folder into a state. Whatever hints at a change only leads to a look at the disk; the looks, and
 * all that they change in the state, come one after the other. So the state never keeps a file that is gone, nor an old
 * one in the place of a new one, in whichever order hints and results arrive.
 */
export function watchResourcesDirectory(
  folder: string,
  domain: ResourceDomain,
  context: ResourceContext,
  runJob: JobRunner,
  onDispose: () => void,
  state = new ResourceState(),
): ResourceWatcher {
  const { logger, eventBus, root, db } = context
  const mirror = new FolderMirror(state)
  const looks = new Mutex()
  const settling = new Map<string, NodeJS.Timeout>()
  let isDisposed = false

  const queue = createWorkerQueue(readFile, runJob)
  queue.onerror = ({ filePath }, failure) => {
    mirror.forget(filePath)
    const error = toError(failure) as NodeJS.ErrnoException
    if (!isDisposed && error.code !== 'EBUSY' && error.code !== 'ENOENT') logger.error(error)
  }

  async function readFile(job: ResourceJob) {
    const { filePath } = job
    const file = await getFile(filePath)
    if (isDisposed) return
    if (!file) throw new AnyError('ResourceFileNotFoundError', `Resource file ${filePath} not found`)
    mirror.see(file)
    const show = mirror.prepare()
    const reading = readResource(file, domain, context, job)
    await reading.catch(() => {})

    await looks.runExclusive(async () => {
      const now = await getFile(filePath)
      if (isDisposed) return
      if (!now) return remove(filePath)
      // While it was being written, half of it was read, or nothing that makes sense.
      if (!isUnchanged(now, file)) return settle(job)
      show(file, ...(await reading))
    })
  }

  function remove(path: string) {
    mirror.remove(path)
    deleteSnapshots([getDomainedPath(path, root)], context).catch(logger.warn)
  }

  const look = (job: ResourceJob) =>
    looks.runExclusive(async () => {
      const file = await getFile(job.filePath)
      if (isDisposed) return
      if (file) queue.push(job)
      else remove(job.filePath)
    })

  /** Looks at a file once nothing has happened to it for a while. */
  function settle(job: ResourceJob) {
    clearTimeout(settling.get(job.filePath))
    settling.set(
      job.filePath,
      setTimeout(() => {
        settling.delete(job.filePath)
        void look(job)
      }, SETTLE_DELAY),
    )
  }

  const revalidate = () =>
    looks.runExclusive(async () => {
      const files = (await getFiles(folder).catch(handleOnlyNotFound)) ?? []
      if (isDisposed) return
      const present = new Set(files.map((file) => file.path))
      for (const path of mirror.paths) if (!present.has(path)) remove(path)

      const unseen = files.filter((file) => !mirror.hasSeen(file))
      if (unseen.length === 0) return
      const show = mirror.prepare()
      const snapshots = await findSnapshots(unseen, context).catch(() => new Map<string, ResourceSnapshot>())
      const hashes = [...snapshots.values()].map((snapshot) => snapshot.sha1)
      const metadata = await readMetadata(hashes, context).catch(() => new Map<string, StoredMetadata>())
      if (isDisposed) return
      for (const file of unseen) {
        const snapshot = snapshots.get(file.path)
        const known = snapshot && metadata.get(snapshot.sha1)
        mirror.see(file)
        if (known) show(file, snapshot, known)
        if (!known || isWorthReadingAgain(snapshot.sha1, known, file, domain, context)) queue.push({ filePath: file.path })
      }
    })

  /** Drops what is stored of files that vanished while nobody watched. */
  async function forgetMissingFiles() {
    const path = getDomainedPath(folder, root)
    const stored = await db.selectFrom('snapshots').select('domainedPath').where(isUnderDomainedPath(path)).execute()
    const present = new Set(mirror.paths.map((path) => getDomainedPath(path, root)))
    await deleteSnapshots(stored.map((snapshot) => snapshot.domainedPath).filter((path) => !present.has(path)), context)
  }

  const takeOver = (updates?: ResourceMetadataUpdate[]) => {
    if (updates) mirror.update(updates)
    else logger.error(new AnyError('InstanceResourceUpdateError', 'Cannot update instance resource as it is empty'))
  }
  eventBus.on('resourceUpdate', takeOver)

  const watcher = createWatcher(folder, logger, {
    onPresence: (filePath) => void look({ filePath }),
    onChange: (filePath) => settle({ filePath }),
    onRoot: () => revalidate().catch(logger.warn),
    onReady: () => revalidate().catch(logger.warn),
  })
  const ready = revalidate().then(() => mirror.flush())
  ready.then(forgetMissingFiles).catch(logger.warn)

  return {
    state,
    ready,
    revalidate,
    enqueue(job) {
      if (isInside(folder, job.filePath)) queue.push(job)
      else logger.error(new AnyError('ResourceEnqueueError', `Resource ${job.filePath} is not in the directory ${folder}`))
    },
    async dispose() {
      isDisposed = true
      onDispose()
      eventBus.off('resourceUpdate', takeOver)
      queue.dispose()
      for (const timer of settling.values()) clearTimeout(timer)
      await watcher.close()
    },
  }
}
