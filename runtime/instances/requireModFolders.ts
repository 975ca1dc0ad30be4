import { join } from 'node:path'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import { getLinkTarget } from '../files/links.ts'
import { requireFolder } from '../files/makeFolder.ts'

/**
 * Fails when the mods of a game, or their scripts, lie on another disk, which is away. A server without them would take their
 * blocks out of its world for good.
 */
export async function requireModFolders(instancePath: string): Promise<void> {
  for (const name of ['mods', ...SETTINGS_FOLDERS]) {
    const path = join(instancePath, name)
    if (await getLinkTarget(path)) await requireFolder(path)
  }
}
