import { keepCopy } from './keepCopy.ts'
import { StagingTask, type StagingJob } from './StagingTask.ts'

export interface LinkJob extends StagingJob {
  source: string
}

/** Links or copies files from other folders of this machine. */
export class InstanceFileLinkTask extends StagingTask<LinkJob> {
  constructor(jobs: LinkJob[], finished: Set<string>) {
    super('link', jobs, finished)
  }

  protected override write({ path, source }: LinkJob, place: string) {
    return keepCopy(path, source, place)
  }
}
