import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { linkOrCopyDirectory } from '../../files/linkOrCopyDirectory.ts'
import { getLinkTarget, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { exists } from '../../files/presence.ts'
import { rename } from '../../files/rename.js'

/** Where the server of an instance looks for its world. */
export const getServerWorld = (instancePath: string) => join(instancePath, 'server', 'world')

/** The world that the server runs: one that it was given, or its own; nothing when it has none. */
export async function findServerWorld(instancePath: string): Promise<string | undefined> {
  const world = getServerWorld(instancePath)
  return (await exists(world)) ? ((await getLinkTarget(world)) ?? world) : undefined
}

/** Lets the server run another world, or a copy where the disk cannot have links. One of its own is kept beside the server. */
export async function replaceServerWorld(instancePath: string, save: string): Promise<void> {
  const world = getServerWorld(instancePath)
  const current = await findServerWorld(instancePath)
  await makeFolder(dirname(world))
  await replaceBy(world, async (beside) => {
    await linkOrCopyDirectory(save, beside)
    if (current === world) {
      let backup = join(instancePath, 'world-backup')
      while (await exists(backup)) backup += '-backup'
      await rename(world, backup)
    } else {
      // There may be a link to a world that was deleted.
      await rm(world, { force: true })
    }
  })
}
