import { unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { SETTINGS_FOLDERS } from '#shared/servers/settingsFolders'
import { handleOnlyNotFound, missing } from '../../../files/presence.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** Removes links to deleted folders. Otherwise, a server could not create its world or its folder for mods there. */
export const deadLinks: LaunchMiddleware = {
  name: 'dead-links',
  async onBeforeLaunch({ gameDirectory }, { side }) {
    if (side !== 'server') return
    for (const name of ['world', ...SETTINGS_FOLDERS]) {
      const path = join(gameDirectory, 'server', name)
      if (await missing(path)) await unlink(path).catch(handleOnlyNotFound)
    }
  },
}
