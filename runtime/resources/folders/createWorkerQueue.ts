import type { JobRunner, ResourceJob } from './ResourceWatcher.ts'
import { WorkerQueue } from './WorkerQueue.ts'

/** Number of files that are read in parallel. Most of the time, they wait for the disk, the threads and the database. */
const WORKERS = 16

/** Error codes of the system after which a file can often be read a little later. */
const TEMPORARY_CODES = ['EMFILE', 'EBUSY']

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
