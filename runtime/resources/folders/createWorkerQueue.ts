import type { JobRunner, ResourceJob } from './ResourceWatcher.ts'
import { WorkerQueue } from './WorkerQueue.ts'

/** So many files are worked on at once. Most of the time they wait for the disk, the threads and the database. */
const WORKERS = 16

/** The system's reasons for which a file may well be readable a little later. */
const TEMPORARY_CODES = ['EMFILE', 'EBUSY']

/** The queue of a folder's files that have to be read. */
export function createWorkerQueue(readFile: (job: ResourceJob) => Promise<void>, runJob: JobRunner): WorkerQueue<ResourceJob> {
  return new WorkerQueue((job) => runJob(() => readFile(job)), WORKERS, {
    retryCount: 7,
    shouldRetry: (error) => TEMPORARY_CODES.includes((error as NodeJS.ErrnoException).code ?? ''),
    retryAwait: () => 1000 + 2000 * Math.random(),
    getKey: (job) => job.filePath,
    merge: (waiting, added) => ({
      filePath: waiting.filePath,
      metadata: mergeIfAny(waiting.metadata, added.metadata, (a, b) => ({ ...a, ...b })),
      uris: mergeIfAny(waiting.uris, added.uris, union),
      icons: mergeIfAny(waiting.icons, added.icons, union),
      isRewritten: waiting.isRewritten || added.isRewritten,
    }),
  })
}

const union = (a: string[], b: string[]) => [...new Set([...a, ...b])]

const mergeIfAny = <Value>(a: Value | undefined, b: Value | undefined, merge: (a: Value, b: Value) => Value) => (a && b ? merge(a, b) : (a ?? b))
