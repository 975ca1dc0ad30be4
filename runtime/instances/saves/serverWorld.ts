import { unlink } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { copyPassively } from '../../files/copyPassively.ts'
import { isSamePath } from '../../files/isSamePath.ts'
import { linkOrCopyDirectory } from '../../files/linkOrCopyDirectory.ts'
import { getLinkTarget, isWithoutLinks, linkDirectory, replaceBy } from '../../files/links.ts'
import { makeFolder } from '../../files/makeFolder.ts'
import { getMovedPath } from '../../files/movedGames.ts'
import { exists, handleOnlyNotFound, missing, readdirIfPresent } from '../../files/presence.ts'
import { rename } from '../../files/rename.js'

/** Path at which the server of an instance expects its world. */
export const getServerWorld = (instancePath: string) => join(instancePath, 'server', 'world')

/** World that the server runs: the target of a link, or the server's own one. Undefined if there is none. */
export async function findServerWorld(instancePath: string): Promise<string | undefined> {
  const world = getServerWorld(instancePath)
  return (await exists(world)) ? ((await getLinkTarget(world)) ?? world) : undefined
}

/** Worlds that only the server uses or has used, by their paths in the instance. */
export async function listServerWorlds(instancePath: string): Promise<string[]> {
  const displaced = (await readdirIfPresent(instancePath)).filter((name) => /^world(-backup)+$/.test(name))
  const isOwn = (await findServerWorld(instancePath)) === getServerWorld(instancePath)
  return isOwn ? ['server/world', ...displaced] : displaced
}

/** Links the server to another world, or copies it if the disk supports no links. The server's own world is kept as a backup. */
export async function replaceServerWorld(instancePath: string, save: string): Promise<void> {
  const world = getServerWorld(instancePath)
  const current = await findServerWorld(instancePath)
  await makeFolder(dirname(world))
  await replaceBy(world, async (beside) => {
    await linkOrCopyDirectory(save, beside)
    if (current === world) {
      let displaced = join(instancePath, 'world-backup')
      while (await exists(displaced)) displaced += '-backup'
      await rename(world, displaced)
    } else {
      // There may still be a link to a deleted world.
      await unlink(world).catch(handleOnlyNotFound)
    }
  })
}

/**
 * Moves worlds of an instance. If its server runs one of them, it continues with that one.
 * @param move returns the new path of each world, by its old path
 */
export async function moveWorlds(instancePath: string, move: () => Promise<Map<string, string>>): Promise<void> {
  const served = await findServerWorld(instancePath)
  const moved = await move()
  const [, path] = [...moved].find(([from]) => served && isSamePath(from, served)) ?? []
  if (path) await replaceServerWorld(instancePath, path)
}

/**
 * If the server of an instance runs one of the instance's worlds, lets the copy's server run the copied world.
 * @param folder temporary folder of the copy
 * @param copy final path of the copy
 */
export async function copyServerWorld(instancePath: string, folder: string, copy: string): Promise<void> {
  const served = await getLinkTarget(getServerWorld(instancePath))
  const [world, target] = [folder, copy].map((to) => served && getMovedPath(served, instancePath, to))
  if (!world || !target || (await missing(world))) return
  const link = getServerWorld(folder)
  await makeFolder(dirname(link))
  await linkDirectory(target, link).catch((error) => {
    if (!isWithoutLinks(error)) throw error
    return copyPassively(world, link)
  })
}

/** Corrects the server's link to a world after the user has renamed or copied the instance in a file manager. */
export async function repairServerWorldLink(instancePath: string): Promise<void> {
  const served = await getLinkTarget(getServerWorld(instancePath))
  if (!served) return
  const saves = dirname(served)
  const isOfOther = basename(saves) === 'saves' && isSamePath(dirname(dirname(saves)), dirname(instancePath)) && !isSamePath(dirname(saves), instancePath)
  const own = join(instancePath, 'saves', basename(served))
  if (isOfOther && (await exists(own))) await replaceServerWorld(instancePath, own)
}
