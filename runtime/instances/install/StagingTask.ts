import { setMaxListeners } from 'node:events'
import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import pLimit from 'p-limit'
import { joinErrors } from '../../core/errors/joinErrors.ts'
import { SignalTask } from '../../core/tasks/SignalTask.ts'
import { replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'

/** A file to be put into the workspace, the folder in which an installation collects its new files. */
export interface StagingJob {
  /** Path of the file in the instance. */
  path: string
  destination: string
  /** Size of the file, in bytes. */
  size: number
}

const FILES_AT_ONCE = 16

/** Puts files from this machine into the workspace. Files appear there once they are complete, and are skipped after a pause. */
export abstract class StagingTask<Job extends StagingJob> extends SignalTask<void> {
  /** @param finished receives the paths of completed files */
  constructor(
    name: string,
    private readonly jobs: Job[],
    private readonly finished: Set<string>,
  ) {
    super()
    this.setName(name, { count: jobs.length })
  }

  /**
   * Writes the file to a new path.
   * @param count can be called with the number of written bytes, to show the progress of large files
   */
  protected abstract write(job: Job, place: string, signal: AbortSignal, count: (bytes: number) => void): Promise<unknown>

  protected override async work(signal: AbortSignal): Promise<void> {
    // Each file that is being written adds a listener.
    setMaxListeners(0, signal)
    this.progress = 0
    this.total = this.jobs.reduce((sum, { size }) => sum + size, 0)
    const limit = pLimit(FILES_AT_ONCE)
    const results = await Promise.allSettled(this.jobs.map((job) => limit(() => this.#stage(job, signal))))
    signal.throwIfAborted()
    const errors = results.flatMap((result) => (result.status === 'rejected' ? [result.reason] : []))
    if (errors.length > 0) throw joinErrors(errors)
  }

  async #stage(job: Job, signal: AbortSignal) {
    signal.throwIfAborted()
    const { path, destination, size } = job
    let rest = size
    const count = (bytes: number) => {
      rest -= bytes
      this.progress += bytes
      this.update(bytes)
    }
    const existing = await stat(destination).catch(() => undefined)
    if (existing?.size !== size) {
      await makeFolder(dirname(destination))
      await replaceBy(destination, (place) => this.write(job, place, signal, count))
    }
    this.finished.add(path)
    count(rest)
  }
}
