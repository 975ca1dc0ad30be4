import { Readable } from 'node:stream'
import type { ZipTask } from '../../core/tasks/ZipTask.ts'
import { isLog, readLog } from '../../instances/gameLogs.ts'

/**
 * Adds a file to an archive for other people. Secrets in log files are removed.
 * @param path path in the instance
 * @param place path in the archive
 */
export async function addGameFile(task: ZipTask, realPath: string, path: string, place = path): Promise<void> {
  if (isLog(path)) task.addReadStream(Readable.from(readLog(realPath)), place)
  else await task.includeAs(realPath, place)
}
