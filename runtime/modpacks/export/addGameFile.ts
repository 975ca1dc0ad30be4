import { Readable } from 'node:stream'
import type { ZipTask } from '../../core/tasks/ZipTask.ts'
import { isLog, readLog } from '../../instances/gameLogs.ts'

/**
 * Adds a file of a game to what others get.
 * @param path where it lies in the game
 * @param place where it lies in the archive
 */
export async function addGameFile(task: ZipTask, realPath: string, path: string, place = path): Promise<void> {
  if (isLog(path)) task.addReadStream(Readable.from(readLog(realPath)), place)
  else await task.includeAs(realPath, place)
}
