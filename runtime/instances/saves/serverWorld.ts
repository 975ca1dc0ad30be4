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

/** Where the server of an instance looks for its world. */
export const getServerWorld = (instancePath: string) => join(instancePath, 'server', 'world')

/** The world that the server runs: one that it was given, or its own; nothing when it has none. */
export async function findServerWorld(instancePath: string): Promise<string | undefined> {
  const world = getServerWorld(instancePath)
  return (await exists(world)) ? ((await getLinkTarget(world)) ?? world) : undefined
}

/** The worlds that lie in an instance because of its server: its own one, and the displaced ones. By their paths in the instance. */
export async function listServerWorlds(instancePath: string): Promise<string[]> {
  const displaced = (await readdirIfPresent(instancePath)).filter((name) => /^world(-backup)+$/.test(name))
  const isOwn = (await findServerWorld(instancePath)) === getServerWorld(instancePath)
  return isOwn ? ['server/world', ...displaced] : displaced
}

/** Lets the server run another world, or a copy where the disk cannot have links. One of its own is kept beside the server. */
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
      // There may be a link to a world that was deleted.
      await unlink(world).catch(handleOnlyNotFound)
    }
  })
}

/**
 * Moves worlds of an instance, and lets its server go on with the one that it runs.
 * @param move answers with where they are now, by their paths before
 */
export async function moveWorlds(instancePath: string, move: () => Promise<Map<string, string>>): Promise<void> {
  const served = await findServerWorld(instancePath)
  const moved = await move()
  const [, path] = [...moved].find(([from]) => served && isSamePath(from, served)) ?? []
  if (path) await replaceServerWorld(instancePath, path)
}

/**
 * Lets the server of a copied instance run the copy's own world, as that of the original does.
 * @param folder where the copy is being made
 * @param copy where it will lie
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

/**
 * Players rename and copy the folders of games in their file manager. There, the server would look for its world where the
 * game was before, or play that of the other game.
 */
export async function leadServerHome(instancePath: string): Promise<void> {
  const served = await getLinkTarget(getServerWorld(instancePath))
  if (!served) return
  const saves = dirname(served)
  const isOfOther = basename(saves) === 'saves' && isSamePath(dirname(dirname(saves)), dirname(instancePath)) && !isSamePath(dirname(saves), instancePath)
  const own = join(instancePath, 'saves', basename(served))
  if (isOfOther && (await exists(own))) await replaceServerWorld(instancePath, own)
}
