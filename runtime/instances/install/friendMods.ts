import pLimit from 'p-limit'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getFiles } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { GetDigest } from './computeFileUpdates.ts'
import { getFriendOf } from './getFriendOf.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { getSwitchedPath, isOff } from './keepSwitches.ts'

const FILES_AT_ONCE = 16

/** Those that the game loads, and those that are switched off. */
const isMod = ({ path }: Pick<InstanceFile, 'path'>) => /^mods\/[^/]+\.(jar|litemod)(\.disabled)?$/i.test(path)

/**
 * Has the mods of a friend take the places of those that the player has of them, whatever their versions and names: no game
 * starts with two. Each stays on or off as the player has it.
 * @param files all that is to be had of the friend
 * @param updates what is to change, with the new files waiting in the workspace
 */
export async function joinFriendMods(
  files: InstanceFile[],
  updates: InstanceFileUpdate[],
  workspace: InstallWorkspace,
  resources: ResourceManager,
  getDigest: GetDigest,
): Promise<InstanceFileUpdate[]> {
  const added = updates.filter(({ file, operation }) => operation.endsWith('add') && isMod(file))
  if (!getFriendOf(files) || added.length === 0) return updates
  const listed = new Set(files.map(({ path }) => path.toLowerCase()))
  const found = await getFiles(workspace.getTarget('mods')).catch(() => [])
  const others = found.map((file) => ({ file, path: `mods/${file.fileName}` })).filter((mod) => isMod(mod) && !listed.has(mod.path.toLowerCase()))
  if (others.length === 0) return updates

  const limit = pLimit(FILES_AT_ONCE)
  const readIds = (path: string) => limit(() => parseIds(path, resources))
  const present = await Promise.all(
    others.map(async ({ file, path }) => ({ path, sha1: await getDigest(file, 'sha1'), ids: await readIds(file.path) })),
  )
  const newIds = new Map(await Promise.all(added.map(async ({ file }) => [file, await readIds(workspace.getStagedPath(file.path))] as const)))
  const isNew = (id: string) => [...newIds.values()].some((ids) => ids.includes(id))
  const isAdded = (sha1?: string) => added.some(({ file }) => file.hashes.sha1 === sha1)
  const outdated = present.filter(({ sha1, ids }) => !isAdded(sha1) && ids.length > 0 && ids.every(isNew))

  const joined: InstanceFileUpdate[] = []
  for (const update of updates) {
    const { file } = update
    const ids = newIds.get(file)
    // The player has this very file under another name.
    if (ids && present.some(({ sha1 }) => sha1 === file.hashes.sha1)) continue
    const earlier = outdated.filter((mod) => mod.ids.some((id) => ids?.includes(id)))
    const path = getSwitchedPath(file.path)
    if (earlier.length === 0 || earlier.every(isOff) === isOff(file) || listed.has(path.toLowerCase())) {
      joined.push(update)
      continue
    }
    await workspace.rename(file.path, path)
    joined.push({ file: { ...file, path }, operation: 'backup-add' })
  }
  const taken = new Set(joined.map(({ file }) => file.path))
  const leaving = outdated.filter(({ path }) => !taken.has(path))
  return [...joined, ...leaving.map(({ path }): InstanceFileUpdate => ({ file: { path, hashes: {} }, operation: 'backup-remove' }))]
}

/** The names by which mod loaders know the mods of a jar. */
async function parseIds(path: string, { context }: ResourceManager): Promise<string[]> {
  const { uris } = await context.parse({ path, fileType: 'zip', domain: 'mods' }).catch(() => ({ uris: [] as string[] }))
  return uris.flatMap((uri) => uri.split(':')[1] || [])
}
