import { Mutex } from 'async-mutex'
import { AnyError, InternalError } from '#shared/exceptions/AnyError'
import type { ResourceDomain } from '#shared/resources/Resource'
import { ResourceState } from '#shared/state/ResourceState'
import { toError } from '../../core/errors/toError.ts'
import { isInside } from '../../files/resolveInside.ts'
import { isUnderDomainedPath } from '../database/isUnderDomainedPath.ts'
import type { ResourceSnapshot } from '../database/ResourceDatabase.ts'
import { getDomainedPath, getFile } from '../files.ts'
import { isWorthReadingAgain, readMetadata } from '../metadataStore.ts'
import type { ResourceContext, ResourceMetadataUpdate } from '../ResourceContext.ts'
import type { StoredMetadata } from '../resources.ts'
import { deleteSnapshots, findSnapshots } from '../snapshots.ts'
import { createWorkerQueue } from './createWorkerQueue.ts'
import { FolderChanges, isUnchanged, type ChangedFile } from './FolderChanges.ts'
import { FolderMirror } from './FolderMirror.ts'
import { readResource } from './readResource.ts'
import type { JobRunner, ResourceJob, ResourceWatcher } from './ResourceWatcher.ts'

/**
 * Keeps a state, which pages follow, equal to the files of a folder. Looking at the folder and showing a file that was read never
 * overlap, so the state keeps no deleted file or outdated content, even if the system reports changes in the wrong order or not at
 * all.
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
  const changes = new FolderChanges(folder, logger, () => void look().catch(logger.warn))
  const turns = new Mutex()
  const failed = new Set<string>()
  let isDisposed = false

  const queue = createWorkerQueue(readFile, runJob)
  queue.onerror = ({ filePath }, failure) => {
    failed.add(filePath)
    // The state may still have the file's previous content.
    mirror.remove(filePath)
    const error = toError(failure) as NodeJS.ErrnoException
    if (!isDisposed && error.code !== 'EBUSY' && error.code !== 'ENOENT') logger.error(error)
  }

  // The user may be waiting to see a mod that was just disabled, deleted or added.
  queue.onidle = () => mirror.hurry()

  const look = () =>
    turns.runExclusive(async () => {
      if (isDisposed) return
      const { isMissing, gone, changed } = await changes.look()
      // A renamed file stays in the state until its new name can be shown, so that it does not disappear for a moment.
      const renamed = new Set(changed.map(({ former }) => former))
      for (const path of gone) if (!renamed.has(path)) mirror.remove(path)
      const isReading = changed.length > 0 && (await showOrRead(changed))
      if (!isReading) mirror.hurry()
      // Stored data is deleted only now, since a renamed file is recognized by its old path. If the whole folder is missing, it
      // may come back.
      if (!isMissing) forget(gone.map((path) => getDomainedPath(path, root)))
    })

  /** Shows the files that are already known, and queues the others for reading. Resolves with whether there are any. */
  async function showOrRead(changed: ChangedFile[]): Promise<boolean> {
    let isReading = false
    await mirror.gather(async (show) => {
      const files = changed.filter(({ isRewritten }) => !isRewritten).map(({ file }) => file)
      const snapshots = await findSnapshots(files, context).catch(() => new Map<string, ResourceSnapshot>())
      const hashes = [...snapshots.values()].map((snapshot) => snapshot.sha1)
      const metadata = await readMetadata(hashes, context).catch(() => new Map<string, StoredMetadata>())
      if (isDisposed) return
      for (const { file, isRewritten, former } of changed) {
        const snapshot = snapshots.get(file.path)
        const known = snapshot && metadata.get(snapshot.sha1)
        if (known) show(file, snapshot, known, former)
        else if (former) mirror.remove(former)
        // Older versions stored no size, and may have read only half of a large file.
        const isDoubtful = !!snapshot && typeof snapshot.size !== 'number'
        const isComplete = !isDoubtful && known && !isWorthReadingAgain(snapshot.sha1, known, file, domain, context)
        if (isComplete) continue
        queue.push({ filePath: file.path, isRewritten: isRewritten || isDoubtful })
        isReading = true
      }
    })
    return isReading
  }

  function readFile(job: ResourceJob) {
    const { filePath } = job
    return mirror.gather(async (show) => {
      const file = await getFile(filePath)
      if (isDisposed) return
      if (!file) throw new InternalError('ResourceFileNotFoundError', `Resource file ${filePath} not found`)
      const reading = readResource(file, domain, context, job)
      await reading.catch(() => {})

      await turns.runExclusive(async () => {
        const now = await getFile(filePath)
        if (isDisposed) return
        if (now && isUnchanged(now, file)) show(file, ...(await reading))
        // The file has changed while it was read, so the result may be incomplete.
        else changes.hint()
      })
    })
  }

  /** Deletes what the resource index has stored about files, after all pending writes about them. */
  const forget = (domainedPaths: string[]) => {
    if (domainedPaths.length > 0) context.writeSoon((db) => deleteSnapshots(domainedPaths, db))
  }

  /** Deletes what the resource index has stored about files that disappeared while the folder was not watched. */
  async function forgetMissingFiles() {
    const path = getDomainedPath(folder, root)
    const stored = await db.selectFrom('snapshots').select('domainedPath').where(isUnderDomainedPath(path)).execute()
    const present = new Set(changes.paths.map((path) => getDomainedPath(path, root)))
    forget(stored.map((snapshot) => snapshot.domainedPath).filter((path) => !present.has(path)))
  }

  const takeOver = (updates?: ResourceMetadataUpdate[]) => {
    if (updates) mirror.update(updates)
    else logger.error(new AnyError('InstanceResourceUpdateError', 'Cannot update instance resource as it is empty'))
  }
  eventBus.on('resourceUpdate', takeOver)

  async function dispose() {
    if (isDisposed) return
    isDisposed = true
    onDispose()
    eventBus.off('resourceUpdate', takeOver)
    changes.close()
    queue.dispose()
  }

  const ready = look().then(() => mirror.flush())
  ready.then(forgetMissingFiles).catch(logger.warn)
  // Callers that await `ready` get its error, but no watcher that they could dispose.
  ready.catch(dispose)

  return {
    state,
    ready,
    enqueue(job) {
      if (isInside(folder, job.filePath)) queue.push(job)
      else logger.error(new AnyError('ResourceEnqueueError', `Resource ${job.filePath} is not in the directory ${folder}`))
    },
    async revalidate() {
      // Another program may have locked these files before, so they are read again.
      for (const path of failed) changes.forget(path)
      failed.clear()
      await look()
    },
    dispose,
  }
}
