import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { compareProjects } from '#shared/instances/modIdentity'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { findProjects } from './findProjects.ts'
import type { MergedFile } from './mergeFiles.ts'
import { getGiven } from './pairFiles.ts'

const FILES_AT_ONCE = 16

export const isMod = ({ path }: Pick<InstanceFile, 'path'>) => /^mods\/[^./][^/]*\.(jar|litemod)(\.disabled)?$/i.test(path)

/**
 * Adds to new mods the versions that the player has of them from elsewhere, as no game starts with two versions of a mod. Such a
 * file may have any name. It is recognised by what mod loaders call the mods in it, or else by its project.
 * @param staged where the new files wait, once they are fetched
 */
export async function findOwnMods(instancePath: string, files: MergedFile[], resources: ResourceManager, staged?: ReadonlyMap<string, string>) {
  const coming = files.filter(({ now }) => now && isMod(now) && (!staged || staged.has(getGiven(now).path)))
  const own = coming.length > 0 ? await listOwnMods(instancePath, files, resources) : []
  if (own.length === 0) return

  const limit = pLimit(FILES_AT_ONCE)
  const readIds = (path: string) =>
    limit(async () => {
      const { uris } = await resources.context.parse({ path, fileType: 'zip', domain: 'mods' }).catch(() => ({ uris: [] }))
      return uris.map(getId)
    })
  const newIds = staged ? await Promise.all(coming.map(({ now }) => readIds(staged.get(getGiven(now!).path)!))) : await findKnownIds(coming, resources)
  const allIds = new Set(newIds.flat())
  const ownIds = await Promise.all(own.map(({ path }) => (allIds.size > 0 ? readIds(join(instancePath, path)) : [])))
  for (const [index, mod] of own.entries()) {
    const ids = ownIds[index]!
    const isVersionOf = ({ now }: MergedFile, place: number) =>
      ids.length > 0 && newIds[place]!.length > 0
        ? ids.every((id) => allIds.has(id)) && ids.some((id) => newIds[place]!.includes(id))
        : compareProjects(mod, now!)
    const file = coming.find(isVersionOf)
    if (file) (file.own ??= []).push(mod)
  }
}

/** The mods of an instance that are in none of the giver's lists. */
async function listOwnMods(instancePath: string, files: MergedFile[], resources: ResourceManager): Promise<InstalledFile[]> {
  const listed = new Set(files.flatMap(({ before, now }) => [before?.path.toLowerCase(), now?.path.toLowerCase()]))
  const paths = (await readdir(join(instancePath, 'mods')).catch(() => [])).map((name) => `mods/${name}`)
  const own = paths.filter((path) => isMod({ path }) && !listed.has(path.toLowerCase()))
  return findProjects(
    instancePath,
    own.map((path) => ({ path, hashes: {} })),
    resources,
  )
}

/** What the index knows of mods that are not fetched yet, as another game may have them, or of the versions before them. */
async function findKnownIds(files: MergedFile[], resources: ResourceManager): Promise<string[][]> {
  const getHashes = ({ before, now }: MergedFile) => [before, now].flatMap((file) => file?.hashes.sha1 ?? [])
  const known = await resources.getUrisByHash(files.flatMap(getHashes))
  return files.map((file) => known.flatMap(({ sha1, uri }) => (getHashes(file).includes(sha1) ? [getId(uri)] : [])))
}

/** "fabric:bees:1.0" names the mod "bees". */
const getId = (uri: string) => uri.split(':')[1] ?? ''
