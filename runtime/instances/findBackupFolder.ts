import { join } from 'node:path'
import { toFileName } from '#shared/util/fileNames'
import { isTaken } from '../files/presence.ts'

/** Path of a new backup folder, for user files that are about to be replaced. The folder does not exist yet. */
export async function findBackupFolder(instancePath: string, now = new Date()): Promise<string> {
  const backups = join(instancePath, '.backups')
  const name = toFileName(now.toLocaleString(), '-')
  let backup = join(backups, name)
  for (let number = 1; await isTaken(backup); number++) backup = join(backups, `${name} (${number})`)
  return backup
}
