import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { matchPaths } from '#shared/instances/switchedMods'
import type { ResourceFile } from '#shared/resources/Resource'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { exists } from '../../files/presence.ts'
import { getFile } from '../../resources/files.ts'
import { getWorld, listWorld } from './getWorld.ts'
import { hasOwnShaders } from './hasOwnShaders.ts'
import { getGiven } from './keepSwitches.ts'

/** Finds the digest of a present file, written as in the lists of files; nothing when it cannot be read. */
export type GetDigest = (file: ResourceFile, algorithm: string) => Promise<string | undefined>

/** The first is the one that the index also uses, the second the one that archives have. */
const ALGORITHMS = ['sha1', 'crc32', 'sha512', 'sha256', 'md5']

/** What the player has set up in the game lies there, and nowhere else: keys, servers, saved hotbars. */
const SETTINGS = ['options.txt', 'optionsof.txt', 'optionsshaders.txt', 'servers.dat', 'hotbar.nbt']

/** Most of them only wait for a digest. */
const FILES_AT_ONCE = 64

/**
 * Compares what an instance should have with what is there, and says what to do with each file. Only what is still as the
 * last installation has put it there may go without a copy: all else is the player's, however old it says to be.
 * What is a folder by now is left alone.
 * @param oldFiles what the last installation put there
 */
export async function computeFileUpdates(
  instancePath: string,
  oldFiles: InstalledFile[],
  newFiles: InstalledFile[],
  getDigest: GetDigest,
): Promise<InstanceFileUpdate[]> {
  const oldByPath = new Map(oldFiles.map((file) => [file.path, file]))
  const newByPath = new Map(newFiles.map((file) => [file.path, file]))
  const [givenBefore, givenNow] = [oldFiles, newFiles].map((files) => new Map(files.map(getGiven).map((file) => [file.path, file])))
  /** Whether the new version of a modpack leaves there what the last one had. */
  const isAsGiven = (path: string) => {
    const [before, now] = [givenBefore!.get(path), givenNow!.get(path)]
    return !!before && !!now && isSameFile(before, now)
  }
  /** The worlds of which anything is there. */
  const presentWorlds = new Set<string | undefined>()
  const newPaths = new Map(newFiles.map(({ path }) => [path.toLowerCase(), path]))
  const limit = pLimit(FILES_AT_ONCE)
  const updates = [...new Set([...oldByPath.keys(), ...newByPath.keys()])].map((path) =>
    limit(async (): Promise<InstanceFileUpdate[]> => {
      const [oldFile, newFile] = [oldByPath.get(path), newByPath.get(path)]
      const current = await getFile(join(instancePath, path))
      const isLeft = isAsGiven((oldFile ?? newFile)?.original?.path ?? path)
      if (!current) return newFile ? [{ file: newFile, operation: 'add', ...(isLeft && { isPlayersChoice: true }) }] : []
      if (current.isDirectory) return []
      presentWorlds.add(getWorld(path))
      // Where the disk ignores the case, a file that only got another spelling is still the same.
      const respelled = newFile ? undefined : newPaths.get(path.toLowerCase())
      if (respelled && (await isOneFile(instancePath, path, respelled))) return []

      const hasContentOf = compareWith(current, getDigest)
      if (newFile && ((await hasContentOf(newFile)) ?? newFile.size === current.size)) return [{ file: newFile, operation: 'keep' }]
      const isPlayers = !oldFile || !(await hasContentOf(oldFile)) || (SETTINGS.includes(path) && (await isShared(current.path)))
      const isSetUp = SETTINGS.includes(path) || (!!oldFile && (await hasOwnShaders(instancePath, path, oldFiles)))
      const isPlayersChoice = (isPlayers || !!oldFile?.original) && (isLeft || isSetUp)
      const operation = newFile ? 'add' : 'remove'
      return [{ file: newFile ?? oldFile!, operation: isPlayers ? `backup-${operation}` : operation, ...(isPlayersChoice && { isPlayersChoice }) }]
    }),
  )
  const found = (await Promise.all(updates)).flat()
  const worlds = new Set(oldFiles.flatMap(({ path }) => getWorld(path) ?? []))
  const deletedWorlds = new Set([...worlds].filter((world) => !presentWorlds.has(world)))
  return keepWorldsWhole(found, deletedWorlds, await findExtendedWorlds(instancePath, worlds, oldFiles))
}

/** Finds the worlds into which the player has put files. */
async function findExtendedWorlds(instancePath: string, worlds: Set<string>, given: InstalledFile[]): Promise<string[]> {
  const isGiven = matchPaths(given.map(({ path }) => path))
  const files = await Promise.all([...worlds].map(async (world) => ({ world, paths: await listWorld(instancePath, world) })))
  return files.filter(({ paths }) => !paths.every((path) => isGiven({ path }))).map(({ world }) => world)
}

/** Whether other games have the very same file. A new one in its place would end that. */
const isShared = async (path: string) => (await stat(path)).nlink > 1

/**
 * Whether the disk takes another spelling for a file that is there. Only its folders tell: some disks give a file another
 * number for each spelling, and two files that are linked have the same.
 */
async function isOneFile(root: string, present: string, other: string): Promise<boolean> {
  if (!(await exists(join(root, other)))) return false
  const [names, otherNames] = [present.split('/'), other.split('/')]
  const depth = names.findIndex((name, index) => name !== otherNames[index])
  const listed = await readdir(join(root, ...names.slice(0, depth)))
  return !listed.includes(names[depth]!) || !listed.includes(otherNames[depth]!)
}

/**
 * A modpack may bring a world. Once the player has been in it or has deleted it, all of its files are theirs: half of them are
 * no world.
 * @param extended the worlds into which the player has put files
 */
function keepWorldsWhole(updates: InstanceFileUpdate[], deleted: Set<string>, extended: string[]): InstanceFileUpdate[] {
  const changed = updates.flatMap(({ file, operation }) => (operation.startsWith('backup-') ? (getWorld(file.path) ?? []) : []))
  const played = new Set([...changed, ...extended])
  return updates.map((update) => {
    const { file, operation } = update
    const world = getWorld(file.path)
    if (world && deleted.has(world)) return { ...update, isPlayersChoice: true }
    if (operation === 'keep' || !world || !played.has(world)) return update
    return { file, operation: operation.endsWith('add') ? 'backup-add' : 'backup-remove', isPlayersChoice: true }
  })
}

function isSameFile(one: InstanceFile, other: InstanceFile): boolean {
  const algorithm = ALGORITHMS.find((name) => one.hashes[name] && other.hashes[name])
  if (algorithm) return one.hashes[algorithm] === other.hashes[algorithm]
  return !!one.curseforge && one.curseforge.fileId === other.curseforge?.fileId
}

/** Tells of listed files whether the present one has their content; nothing when a list does not say enough. */
function compareWith(current: ResourceFile, getDigest: GetDigest) {
  // Large files are read once, however often they are compared.
  const digests = new Map<string, Promise<string | undefined>>()
  return async ({ hashes, size }: InstanceFile): Promise<boolean | undefined> => {
    const algorithm = ALGORITHMS.find((name) => hashes[name])
    if (!algorithm) return undefined
    // So short a digest needs the size beside it.
    if (algorithm === 'crc32' && size !== undefined && size !== current.size) return false
    const digest = digests.get(algorithm) ?? getDigest(current, algorithm)
    digests.set(algorithm, digest)
    return hashes[algorithm] === (await digest)
  }
}
