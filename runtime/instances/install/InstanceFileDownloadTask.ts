import { basename } from 'node:path'
import type { DownloadFileOptions } from '../../network/download/DownloadOptions.ts'
import { DownloadMultipleTask } from '../../network/download/DownloadMultipleTask.ts'

export interface DownloadJob {
  /** The file's path in the instance. */
  path: string
  options: DownloadFileOptions
}

export class InstanceFileDownloadTask extends DownloadMultipleTask {
  /** @param finished gets the paths of the files that are ready */
  constructor(private readonly jobs: DownloadJob[], private readonly finished: Set<string>) {
    super(jobs.map(({ options }) => options))
    const others = jobs.length > 1 ? ` + ${jobs.length - 1}` : ''
    this.setName('file', { file: basename(jobs[0]!.path) + others })
  }

  override onFinished(index: number) {
    this.finished.add(this.jobs[index]!.path)
  }
}
