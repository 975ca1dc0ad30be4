import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getFiles } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { GetDigest } from './computeFileUpdates.ts'
import { getFriendOf } from './getFriendOf.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'

/** Those that the game loads, and not those that are switched off. */
const isMod = ({ path }: InstanceFile) => /^mods\/[^/]+\.(jar|litemod)$/i.test(path)

/** Notes which mods a friend shares, also those that the player had before. */
export async function rememberFriendMods(files: InstanceFile[], resources: ResourceManager) {
  if (!getFriendOf(files)) return
  const getAddresses = ({ downloads }: InstanceFile) => downloads!.filter((address) => address.startsWith('peer:'))
  await resources.updateMetadata(files.filter(isMod).map((file) => ({ hash: file.hashes.sha1!, uris: getAddresses(file) })))
}

/**
 * The mods that a friend shared before, and shares in other versions now. Those have other names, and no game starts with both.
 * @param files all that is to be had of the friend
 * @param added those of them that wait in the workspace
 */
export async function findOutdatedMods(
  files: InstanceFile[],
  added: InstanceFile[],
  workspace: InstallWorkspace,
  resources: ResourceManager,
  getDigest: GetDigest,
): Promise<InstanceFile[]> {
  const friend = getFriendOf(files)
  const newMods = added.filter(isMod)
  if (!friend || newMods.length === 0) return []
  const listed = new Set(files.map(({ path }) => path.toLowerCase()))
  const present = await getFiles(workspace.getTarget('mods')).catch(() => [])
  const others = await Promise.all(
    present
      .map((file) => ({ file, path: `mods/${file.fileName}`, hashes: {} }))
      .filter((mod) => isMod(mod) && !listed.has(mod.path.toLowerCase()))
      .map(async ({ file, path }) => ({ path, hashes: { sha1: (await getDigest(file, 'sha1')) ?? '' } })),
  )
  const addresses = await resources.getUrisByHash(others.map(({ hashes }) => hashes.sha1))
  const shared = new Set(addresses.filter(({ uri }) => uri.startsWith(`peer://${friend}/`)).map(({ sha1 }) => sha1))
  const earlier = others.filter(({ hashes }) => shared.has(hashes.sha1))
  if (earlier.length === 0) return []

  const newIds = new Set((await Promise.all(newMods.map(({ path }) => readIds(workspace.getStagedPath(path), resources)))).flat())
  const ids = await Promise.all(earlier.map(({ path }) => readIds(workspace.getTarget(path), resources)))
  return earlier.filter((_, index) => ids[index]!.length > 0 && ids[index]!.every((id) => newIds.has(id)))
}

/** The names by which mod loaders know the mods of a jar. */
async function readIds(path: string, { context }: ResourceManager): Promise<string[]> {
  const { uris } = await context.parse({ path, fileType: 'zip', domain: 'mods' }).catch(() => ({ uris: [] as string[] }))
  return uris.flatMap((uri) => uri.split(':')[1] || [])
}
