import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstalledFile } from '#shared/instances/InstanceFile'
import { compareProjects } from '#shared/instances/modIdentity'
import { isModPath, isOff } from '#shared/instances/switchedMods'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { findProjects } from './findProjects.ts'
import type { MergedFile } from './mergeFiles.ts'
import { isOwnAgain } from './modSwitches.ts'
import { getOriginal, type FindStaged } from './pairFiles.ts'

const FILES_AT_ONCE = 16

/**
 * Adds to new mods the versions that the player has of them from elsewhere, as no game starts with two versions of a mod. Such a
 * file may have any name. It is recognised by the mod ids in it, or else by its project in a market.
 * @param findStaged passed once the new files are downloaded
 */
export async function findOwnMods(instancePath: string, files: MergedFile[], resources: ResourceManager, findStaged?: FindStaged) {
  const coming = files.filter(({ now }) => now && isModPath(now.path) && (!findStaged || findStaged(now)))
  const own = coming.length > 0 ? await listOwnMods(instancePath, files, resources) : []
  if (own.length === 0) return

  const limit = pLimit(FILES_AT_ONCE)
  const readIds = (path: string) =>
    limit(async () => {
      const { uris } = await resources.context.parse({ path, fileType: 'zip', domain: 'mods' }).catch(() => ({ uris: [] }))
      return uris.map(getId)
    })
  const newIds = findStaged ? await Promise.all(coming.map(({ now }) => readIds(findStaged(now!)!))) : await findKnownIds(coming, resources)
  const allIds = new Set(newIds.flat())
  const ownIds = await Promise.all(own.map(({ path }) => (allIds.size > 0 ? readIds(join(instancePath, path)) : [])))
  for (const [index, mod] of own.entries()) {
    const ids = ownIds[index]!
    const isVersionOf = ({ now }: MergedFile, place: number) =>
      ids.length > 0 && newIds[place]!.length > 0
        ? ids.every((id) => allIds.has(id)) && ids.some((id) => newIds[place]!.includes(id))
        : compareProjects(mod, now!)
    const versions = coming.filter(isVersionOf)
    // Some friends and modpacks keep an old version, switched off. It must not come on beside the new one, nor in place of a mod that
    // is the player's own again.
    const isAgain = files.some((file) => isOwnAgain(file) && file.before!.path === mod.path)
    const file = versions.find(({ now }) => !isOff(getOriginal(now!))) ?? (isAgain ? undefined : versions[0])
    if (file) (file.own ??= []).push(mod)
  }
}

/** Mods of the instance that are neither the old nor the new version of one of these files, and those that are the player's own again. */
async function listOwnMods(instancePath: string, files: MergedFile[], resources: ResourceManager): Promise<InstalledFile[]> {
  // New mods are listed by the names at their source: switched on or off like the player's own version, they can have its name.
  const known = files.filter((file) => !isOwnAgain(file))
  const listed = new Set(known.flatMap(({ before, now }) => [before?.path.toLowerCase(), now && getOriginal(now).path.toLowerCase()]))
  const paths = (await readdir(join(instancePath, 'mods')).catch(() => [])).map((name) => `mods/${name}`)
  const own = paths.filter((path) => isModPath(path) && !listed.has(path.toLowerCase()))
  return findProjects(
    instancePath,
    own.map((path) => ({ path, hashes: {} })),
    resources,
  )
}

/** Mod ids of new files before their download, as far as the index knows them from other instances or from earlier versions. */
async function findKnownIds(files: MergedFile[], resources: ResourceManager): Promise<string[][]> {
  const getHashes = ({ before, now }: MergedFile) => [before, now].flatMap((file) => file?.hashes.sha1 ?? [])
  const known = await resources.getUrisByHash(files.flatMap(getHashes))
  return files.map((file) => known.flatMap(({ sha1, uri }) => (getHashes(file).includes(sha1) ? [getId(uri)] : [])))
}

/** Id of a mod in a URI of the index: "bees" for "fabric:bees:1.0". */
const getId = (uri: string) => uri.split(':')[1] ?? ''
