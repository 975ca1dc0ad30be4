import { join, relative, sep } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { missing } from '../../files/presence.ts'
import { walkFolder } from '../../files/walkFolder.js'
import { getFile } from '../../resources/files.ts'
import type { CompareContent } from './compareContent.ts'
import type { PlayersFile } from './mergeRules.ts'
import type { FilePair, FindStaged } from './pairFiles.ts'

// A world has many files that only fit each other, so that installations treat each world as one thing.

/** The folder of the world that a file of an instance belongs to, if any. */
export const getWorld = (path: string): string | undefined => /^(saves\/[^/]+)\//.exec(path)?.[1]

/** Finds the worlds of a modpack or a friend in which the player has played, into which they have put files, or which they have deleted. */
export async function findPlayersWorlds(instancePath: string, pairs: FilePair[], compare: CompareContent): Promise<Map<string | undefined, PlayersFile>> {
  const worlds = new Map<string, Map<string, FilePair>>()
  for (const pair of pairs) {
    const { path } = (pair.before ?? pair.now)!
    const world = getWorld(path)
    if (world) worlds.set(world, (worlds.get(world) ?? new Map()).set(path.toLowerCase(), pair))
  }
  const found = new Map<string | undefined, PlayersFile>()
  for (const [world, listed] of worlds) {
    const wasInstalled = [...listed.values()].some(({ before }) => before)
    const isPlayers = async (path: string) => {
      const pair = listed.get(path.toLowerCase())
      const file = pair && (await getFile(join(instancePath, path)))
      if (!file) return !pair && wasInstalled
      const matches = await Promise.all([pair.before, pair.now].map((version) => version && compare(file, version)))
      return !matches.includes(true)
    }
    const paths = await listFiles(instancePath, world)
    if (paths.length === 0 && wasInstalled) found.set(world, 'deleted')
    else if ((await Promise.all(paths.map(isPlayers))).includes(true)) found.set(world, 'personal')
  }
  return found
}

/**
 * Replaces played worlds as a whole by those of a friend or a modpack: regions of one would not fit into the other. The old worlds
 * go to the backups.
 * @param untouched paths that must stay as they are
 * @param findStaged passed once the new files are downloaded
 */
export async function replaceWorlds(
  instancePath: string,
  updates: InstanceFileUpdate[],
  untouched: string[] = [],
  findStaged?: FindStaged,
): Promise<InstanceFileUpdate[]> {
  const paths = new Set(updates.map(({ file }) => file.path))
  const changed = updates.flatMap(({ file, operation }) => (operation.startsWith('backup') ? (getWorld(file.path) ?? []) : []))
  // Without `level.dat`, the new files are not a whole world, and only replace single files of the present one.
  const worlds = new Set(changed.filter((world) => paths.has(`${world}/level.dat`)))

  const whole = updates.map((update): InstanceFileUpdate => {
    const { file, operation } = update
    // If the player has begun to play during the download, files that are the same in both worlds were not downloaded. They stay.
    if (operation !== 'keep' || !worlds.has(getWorld(file.path) ?? '') || (findStaged && !findStaged(file))) return update
    // A file that is the same in both worlds is needed twice: in the new world and in the backup. It is copied on this machine.
    const present = pathToFileURL(join(instancePath, file.path)).href
    return { file: { ...file, downloads: [present, ...(file.downloads ?? [])] }, operation: 'backup-add' }
  })
  const present = await Promise.all([...worlds].map((world) => listFiles(instancePath, world)))
  // Compare the paths without case, as some disks ignore it.
  const listed = new Set([...paths, ...untouched].map((path) => path.toLowerCase()))
  const others = present.flat().filter((path) => !listed.has(path.toLowerCase()))
  return [...whole, ...others.map((path): InstanceFileUpdate => ({ file: { path, hashes: {} }, operation: 'backup-remove' }))]
}

/** The files of a world at any depth, by their paths in the instance. */
async function listFiles(instancePath: string, world: string): Promise<string[]> {
  const path = join(instancePath, world)
  const files: string[] = []
  if (await missing(path)) return files
  for await (const entry of walkFolder(path)) {
    if (!entry.isDirectory()) files.push(relative(instancePath, join(entry.parentPath, entry.name)).replaceAll(sep, '/'))
  }
  return files
}
