import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { missing } from '../../../files/presence.ts'
import type { LaunchMiddleware } from '../LaunchMiddleware.ts'

/** A server cannot make a world where the link to one that was deleted still lies. */
export const deletedWorld: LaunchMiddleware = {
  name: 'deleted-world',
  async onBeforeLaunch({ gameDirectory }, { side }) {
    const world = join(gameDirectory, 'server', 'world')
    if (side === 'server' && (await missing(world))) await rm(world, { force: true })
  },
}
