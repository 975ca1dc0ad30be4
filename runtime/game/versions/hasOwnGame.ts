import { join } from 'node:path'
import { exists } from '../../files/presence.ts'

/** Whether another launcher keeps worlds or mods beside a version, and not in the folder that all versions share. */
export async function hasOwnGame(versionFolder: string): Promise<boolean> {
  return (await Promise.all(['saves', 'mods'].map((name) => exists(join(versionFolder, name))))).includes(true)
}
