import { join } from 'node:path'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import { getLinkTarget } from '../files/links.ts'
import { requireFolder } from '../files/makeFolder.ts'

/**
 * Rejects if the mods or scripts of an instance are links to a missing disk: without mods, a server permanently deletes their
 * blocks from its world.
 */
export async function requireModFolders(instancePath: string): Promise<void> {
  for (const name of ['mods', ...SETTINGS_FOLDERS]) {
    const path = join(instancePath, name)
    if (await getLinkTarget(path)) await requireFolder(path)
  }
}
