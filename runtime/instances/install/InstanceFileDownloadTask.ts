import { basename } from 'node:path'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { flattenErrors } from '../../core/errors/joinErrors.ts'
import type { DownloadFileOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'
import { isGone } from '../../network/download/isGone.ts'

export interface DownloadJob {
  file: InstanceFile
  options: DownloadFileOptions
}

export class InstanceFileDownloadTask extends DownloadMultipleTask {
  /**
   * @param finished gets the paths of the files that are ready
   * @param gone gets the files that no address has any more. Without it, the task fails for them
   */
  constructor(private readonly jobs: DownloadJob[], private readonly finished: Set<string>, private readonly gone?: Set<InstanceFile>) {
    super(jobs.map(({ options }) => options))
    const others = jobs.length > 1 ? ` + ${jobs.length - 1}` : ''
    this.setName('file', { file: basename(jobs[0]!.file.path) + others })
  }

  override onFinished(index: number) {
    const { file } = this.jobs[index]!
    this.finished.add(file.path)
    // The task may have been paused, and asked again.
    this.gone?.delete(file)
  }

  override canLack(index: number, error: unknown): boolean {
    const { file } = this.jobs[index]!
    // A friend who is away may come back.
    const hasGone = !file.downloads?.some((url) => url.startsWith('peer:')) && flattenErrors([error]).every(isGone)
    if (hasGone) this.gone?.add(file)
    return hasGone && !!this.gone
  }
}
