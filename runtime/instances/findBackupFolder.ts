import { join } from 'node:path'
import { toFileName } from '#shared/util/fileNames'
import { isTaken } from '../files/presence.ts'

/** Where the player's files go that make room for others. Nothing lies there yet. */
export async function findBackupFolder(instancePath: string, now = new Date()): Promise<string> {
  const backups = join(instancePath, '.backups')
  const name = toFileName(now.toLocaleString(), '-')
  let backup = join(backups, name)
  for (let number = 1; await isTaken(backup); number++) backup = join(backups, `${name} (${number})`)
  return backup
}
