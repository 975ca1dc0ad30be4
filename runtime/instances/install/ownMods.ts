import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstanceFile } from '#shared/instances/InstanceFile'
import { compareProjects } from '#shared/instances/modIdentity'
import { isOff } from '#shared/instances/switchedMods'
import type { ResourceFile } from '#shared/resources/Resource'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getFiles } from '../../resources/files.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { findProjects } from './findProjects.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'

// No game starts with two versions of a mod. So what an installation brings takes the places of those that lie there beside it.

const FILES_AT_ONCE = 16

/** A mod that an installation does not list. */
interface OwnMod {
  path: string
  file: ResourceFile
  /** The names by which mod loaders know it. */
  ids: string[]
}

/** Those that the game loads, and those that are switched off. */
const isMod = ({ path }: Pick<InstanceFile, 'path'>) => /^mods\/[^/]+\.(jar|litemod)(\.disabled)?$/i.test(path)

export const getAddedMods = (updates: InstanceFileUpdate[]) => updates.filter(({ file, operation }) => operation.endsWith('add') && isMod(file))

/** What the game will load. What the player keeps switched off harms nobody. */
const getLoadedMods = (updates: InstanceFileUpdate[]) => getAddedMods(updates).filter(({ file }) => !isOff(file))

async function listOwnMods(instancePath: string, listed: Pick<InstanceFile, 'path'>[]): Promise<Omit<OwnMod, 'ids'>[]> {
  const names = new Set(listed.map(({ path }) => path.toLowerCase()))
  const found = await getFiles(join(instancePath, 'mods')).catch(() => [])
  return found.map((file) => ({ file, path: `mods/${file.fileName}` })).filter((mod) => isMod(mod) && !names.has(mod.path.toLowerCase()))
}

/** Compares new mods with those that lie beside them, whatever their versions and names. */
export async function compareMods(listed: Pick<InstanceFile, 'path'>[], added: InstanceFileUpdate[], workspace: InstallWorkspace, resources: ResourceManager) {
  const limit = pLimit(FILES_AT_ONCE)
  const readIds = (path: string) => limit(() => parseIds(path, resources))
  const others = await listOwnMods(workspace.getTarget(''), listed)
  const present = await Promise.all(others.map(async (mod): Promise<OwnMod> => ({ ...mod, ids: await readIds(mod.file.path) })))
  const parsed = present.length > 0 ? added : []
  const newIds = new Map(await Promise.all(parsed.map(async ({ file }) => [file, await readIds(workspace.getStagedPath(file.path))] as const)))
  const allIds = new Set([...newIds.values()].flat())
  return { present, newIds, isOutdated: ({ ids }: OwnMod) => ids.length > 0 && ids.every((id) => allIds.has(id)) }
}

export const makeRoom = ({ path }: Pick<InstanceFile, 'path'>): InstanceFileUpdate => ({ file: { path, hashes: {} }, operation: 'backup-remove' })

/**
 * Has the mods of a modpack, which wait in the workspace, take the places of those that the player has added.
 * @param listed what is left alone
 */
export async function replaceOwnMods(
  listed: Pick<InstanceFile, 'path'>[],
  updates: InstanceFileUpdate[],
  workspace: InstallWorkspace,
  resources: ResourceManager,
) {
  const added = getLoadedMods(updates)
  if (added.length === 0) return updates
  const { present, isOutdated } = await compareMods([...listed, ...updates.map(({ file }) => file)], added, workspace, resources)
  return [...updates, ...present.filter((mod) => !isOff(mod) && isOutdated(mod)).map(makeRoom)]
}

/** The same before the new mods are there, as far as the markets tell. */
export async function findOwnMods(instancePath: string, listed: InstanceFile[], updates: InstanceFileUpdate[], resources: ResourceManager) {
  const added = getLoadedMods(updates)
  const own = added.length > 0 ? await listOwnMods(instancePath, [...listed, ...updates.map(({ file }) => file)]) : []
  const known = await findProjects(
    instancePath,
    own.filter((mod) => !isOff(mod)).map(({ path }) => ({ path, hashes: {} })),
    resources,
  )
  const replaced = known.filter((mod) => added.some(({ file }) => compareProjects(mod, file)))
  return replaced.map((file): InstanceFileUpdate => ({ file, operation: 'backup-remove' }))
}

/** Those of the mods that have gone of which the player has copies of their own, whether or not any market knows these. */
export async function findCopied(instancePath: string, gone: InstanceFile[], listed: Pick<InstanceFile, 'path'>[], resources: ResourceManager) {
  const known = await resources.getUrisByHash(gone.flatMap(({ hashes }) => hashes.sha1 ?? []))
  const own = known.length > 0 ? await listOwnMods(instancePath, listed) : []
  const limit = pLimit(FILES_AT_ONCE)
  const ids = await Promise.all(own.filter((mod) => !isOff(mod)).map(({ file }) => limit(() => parseIds(file.path, resources))))
  const present = new Set(ids.flat())
  const copied = new Set(known.filter(({ uri }) => getIds([uri]).some((id) => present.has(id))).map(({ sha1 }) => sha1))
  return gone.filter(({ hashes }) => copied.has(hashes.sha1 ?? ''))
}

async function parseIds(path: string, { context }: ResourceManager): Promise<string[]> {
  const { uris } = await context.parse({ path, fileType: 'zip', domain: 'mods' }).catch(() => ({ uris: [] as string[] }))
  return getIds(uris)
}

const getIds = (uris: string[]) => uris.flatMap((uri) => uri.split(':')[1] || [])
