import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import pLimit from 'p-limit'
import type { InstallKind, InstanceFile } from '#shared/instances/InstanceFile'
import { isOff } from '#shared/instances/switchedMods'
import type { ResourceFile } from '#shared/resources/Resource'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { getFile } from '../../resources/files.ts'
import { isContentFile } from '../content/isContentFile.ts'
import { isSameContent, type CompareContent } from './compareContent.ts'
import { hasOwnShaders } from './hasOwnShaders.ts'
import { decide, type PlayersFile } from './mergeRules.ts'
import { isOwnAgain, keepEnabledState } from './modSwitches.ts'
import { getOriginal, type FilePair } from './pairFiles.ts'
import { findPlayersWorlds, getWorld } from './worlds.ts'

/** Files in which the game stores the player's settings, such as keys, servers and saved hotbars. */
const SETTINGS = ['options.txt', 'optionsof.txt', 'optionsshaders.txt', 'servers.dat', 'hotbar.nbt']

/** Maximum number of files that are compared at once. Most comparisons only wait for a digest. */
const FILES_AT_ONCE = 64

export interface MergedFile extends FilePair {
  /** For a mod, the versions that the player has from elsewhere. */
  own?: InstanceFile[]
}

/**
 * Merges new files into an instance. The rule for each file depends on what its source (modpack, market or friend) had before and
 * has now, and on what the player has. Returns the changes for each file.
 * @param files the new mods among them get the names that they will have, on or off
 * @param isReady whether a new file can be installed. If not, the file that it would replace stays, since worlds lose the blocks of
 * a mod that is removed
 */
export async function mergeFiles(
  instancePath: string,
  kind: InstallKind,
  files: MergedFile[],
  compare: CompareContent,
  isReady: (file: InstanceFile) => boolean = () => true,
): Promise<InstanceFileUpdate[][]> {
  const find = (file?: InstanceFile) => file && getFile(join(instancePath, file.path))
  const installed = files.flatMap(({ before }) => before ?? [])
  const names = new Set(files.map(({ now }) => now && getOriginal(now).path.toLowerCase()))
  const worlds = await findPlayersWorlds(instancePath, files, compare)

  /**
   * Finds out what the player has in place of a file.
   * @param present the file at the path of `before`, if there is one
   * @param hasOther whether the new file would replace something else
   */
  async function findPlayersFile({ before, now }: FilePair, present: ResourceFile | undefined, hasOther: boolean): Promise<PlayersFile> {
    const { path } = (before ?? now)!
    const isSettings = SETTINGS.includes(path)
    const world = worlds.get(getWorld(path))
    if (world) return world
    if (before && present) {
      // Other games may share the settings, as one file with several names. A new file in its place would end that.
      const isInstalled = (await compare(present, before)) && !(isSettings && (await stat(present.path)).nlink > 1)
      if (isInstalled && before.isOwn) return 'own'
      if (isInstalled) return before.original ? 'replaced' : 'installed'
      return isSettings || (await hasOwnShaders(instancePath, path, installed)) ? 'personal' : 'changed'
    }
    if (hasOther) return isSettings ? 'personal' : 'own'
    return before && isContentFile(path) ? 'deleted' : 'absent'
  }

  async function merge({ before, now, own = [] }: MergedFile): Promise<InstanceFileUpdate[]> {
    const found = await find(before)
    // If the player has created a folder in the file's place, it stays.
    const present = found?.isDirectory ? undefined : found
    if (now) keepEnabledState(now, present && before, kind === 'friend' ? own : [], names)
    const target = now?.path === before?.path ? found : await find(now)
    if (target?.isDirectory) return []
    const isInPlace = !!present && !!target && (await isOneFile(instancePath, before!.path, now!.path))
    const isThere = !!now && !!target && ((await compare(target, now)) ?? now.size === target.size)
    // A modpack only replaces mods of the player if the game would load both versions.
    const rivals = own.filter((mod) => kind === 'friend' || (!isOff(mod) && !isOff(now!)))
    const playersFile = await findPlayersFile({ before, now }, present, !!target || rivals.length > 0)
    // If the player had the mod before, in any version, it stays when the friend no longer has it.
    if (now && kind === 'friend') now.isOwn = rivals.length > 0 || playersFile === 'own' || playersFile === 'changed'
    // Such a mod is not listed as kept, since a kept file cannot make room for another version of the mod.
    if (isOwnAgain({ before, now })) return []
    if (isThere && (isInPlace || !present)) return [{ file: now, operation: 'keep' }]

    const rule = decide(kind, playersFile, !now ? 'none' : before && isSameContent(getOriginal(before), now) ? 'same' : 'other')
    if (rule === 'leave' || (now && !isThere && !isReady(now))) return []

    const isKept = rule.endsWith('copy')
    const choice = rule.startsWith('ask') ? { isPlayersChoice: true } : {}
    const updates: InstanceFileUpdate[] = rivals.map((file) => ({ file, operation: 'backup-remove', ...choice }))
    if (present && !isInPlace) updates.push({ file: before!, operation: isKept ? 'backup-remove' : 'remove', ...choice })
    if (isThere) return [...updates, { file: now, operation: 'keep' }]
    if (!now) return updates
    // A played world is replaced as a whole, including files that it lacks.
    const hasBackup = target ? isKept || !isInPlace : isKept && !!getWorld(now.path)
    return [...updates, { file: now, operation: hasBackup ? 'backup-add' : 'add', ...choice }]
  }

  const limit = pLimit(FILES_AT_ONCE)
  return Promise.all(files.map((file) => limit(merge, file)))
}

/**
 * Whether two paths lead to one file, as on disks that ignore the case. Only the list of the folder tells: such a disk may give the
 * file another inode number for each spelling, and two linked files have the same one.
 */
async function isOneFile(root: string, present: string, other: string): Promise<boolean> {
  if (present === other) return true
  if (present.toLowerCase() !== other.toLowerCase()) return false
  const [names, otherNames] = [present.split('/'), other.split('/')]
  const depth = names.findIndex((name, index) => name !== otherNames[index])
  const listed = await readdir(join(root, ...names.slice(0, depth)))
  return !listed.includes(names[depth]!) || !listed.includes(otherNames[depth]!)
}
