import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import { openEntryReadStream, type Entry, type ZipFile } from '../../files/zip.ts'
import { StagingTask, type StagingJob } from './StagingTask.ts'

export interface UnzipJob extends StagingJob {
  archive: ZipFile
  entry: Entry
}

/** Takes files out of archives. */
export class UnzipFileTask extends StagingTask<UnzipJob> {
  constructor(jobs: UnzipJob[], finished: Set<string>) {
    super('unzip', jobs, finished)
  }

  protected override async write({ archive, entry }: UnzipJob, place: string, signal: AbortSignal) {
    await pipeline(await openEntryReadStream(archive, entry), createWriteStream(place), { signal })
  }
}
