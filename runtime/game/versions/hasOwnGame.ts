import { join } from 'node:path'
import { exists } from '../../files/presence.ts'

/** Whether a version's folder also contains worlds or mods, as some other launchers store them there. */
export async function hasOwnGame(versionFolder: string): Promise<boolean> {
  return (await Promise.all(['saves', 'mods'].map((name) => exists(join(versionFolder, name))))).includes(true)
}
