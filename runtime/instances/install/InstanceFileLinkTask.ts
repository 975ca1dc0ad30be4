import { constants } from 'node:fs'
import { copyFile } from 'node:fs/promises'
import { linkWithTimeoutOrCopy } from '../../files/links.ts'
import { isContentFile } from '../content/isContentFile.ts'
import { StagingTask, type StagingJob } from './StagingTask.ts'

export interface LinkJob extends StagingJob {
  source: string
}

/** Archives of mods and packs are only ever replaced as a whole. Into all other files, two games would write. */
const isShareable = (path: string) => isContentFile(path) && /\.(jar|zip|litemod)(\.disabled)?$/i.test(path)

/** Takes files that lie elsewhere on this machine. Those that nobody writes to take no space of their own. */
export class InstanceFileLinkTask extends StagingTask<LinkJob> {
  constructor(jobs: LinkJob[], finished: Set<string>) {
    super('link', jobs, finished)
  }

  protected override write({ path, source }: LinkJob, place: string) {
    return isShareable(path) ? linkWithTimeoutOrCopy(source, place) : copyFile(source, place, constants.COPYFILE_FICLONE)
  }
}
