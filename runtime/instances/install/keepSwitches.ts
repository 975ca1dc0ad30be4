import { join } from 'node:path'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
import { getSwitchedPath, isOff } from '#shared/instances/switchedMods'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { exists } from '../../files/presence.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'

const isMod = ({ path }: InstanceFile) => path.startsWith('mods/')
/** What the modpack has there. */
export const getGiven = ({ original, ...file }: InstalledFile): InstanceFile => original ?? file

/**
 * Tells which mods were to make room for a version that cannot be had. They stay, as a world loses the blocks of a mod that
 * is gone.
 * @param missing the files that cannot be had
 */
export function matchReplaced(missing: InstalledFile[]): (file: InstalledFile) => boolean {
  const lost = missing.filter(isMod).map((file) => identifyMod(getGiven(file)))
  return (file) => isMod(file) && lost.some((each) => isSameMod(each, identifyMod(getGiven(file))))
}

/** The file as it is called once the player has switched it. */
const switchFile = (file: InstalledFile): InstalledFile => ({
  ...file,
  path: getSwitchedPath(file.path),
  original: getGiven(file),
})

/** A mod that the player has. */
interface PresentMod {
  isOff: boolean
  /** How it was given to the player; absent for what is their own. */
  wasOff?: boolean
}

/**
 * Whether a mod comes switched off, whoever gives it: as the player has it, if that is their own choice, or else as it is given.
 * @param present what the player has of it
 */
export function comesOff(file: Pick<InstanceFile, 'path'>, present: PresentMod[]): boolean {
  const isChoice = present.length > 0 && present.every((mod) => mod.isOff !== mod.wasOff)
  return isChoice ? present.every((mod) => mod.isOff) : isOff(file)
}

/** Finds the installed files under the names that they have by now. */
export async function findSwitched(instancePath: string, installed: InstalledFile[]): Promise<InstalledFile[]> {
  const isThere = ({ path }: InstanceFile) => exists(join(instancePath, path))
  return Promise.all(
    installed.map(async (file) => {
      const switched = switchFile(file)
      return isMod(file) && !(await isThere(file)) && (await isThere(switched)) ? switched : file
    }),
  )
}

/** Has the next version of a modpack bring each mod as the player has the present one: on or off. */
export function keepSwitches(installed: InstalledFile[], files: InstanceFile[]): InstalledFile[] {
  const known = installed.filter(isMod).map((mod) => {
    const given = getGiven(mod)
    return { given, identity: identifyMod(given), isOff: isOff(mod), wasOff: isOff(given) }
  })
  if (known.every((mod) => mod.isOff === mod.wasOff)) return files
  return files.map((file) => {
    const identity = identifyMod(file)
    const samePlace = known.filter(({ given }) => given.path === file.path)
    const earlier = samePlace.length > 0 ? samePlace : known.filter((each) => isSameMod(each.identity, identity))
    return comesOff(file, earlier) === isOff(file) ? file : switchFile(file)
  })
}

/** The files of an update under the names that they get with the switches of the present mods. */
export function renameSwitched(installed: InstalledFile[], files: InstalledFile[]): InstalledFile[] {
  const wanted = keepSwitches(installed, files.map(getGiven))
  return files.map((file, index) => {
    const { path, original } = wanted[index]!
    return path === file.path ? file : { ...file, path, original }
  })
}

/**
 * Has the mods of an update come as the player has the present ones by now: some may have been switched since it began.
 * @param installed the present ones as they were then
 * @param files all that the update brings
 * @param updates what is to change, with the new files waiting in the workspace
 */
export async function followSwitches(
  instancePath: string,
  installed: InstalledFile[],
  files: InstalledFile[],
  updates: InstanceFileUpdate[],
  workspace: InstallWorkspace,
): Promise<InstanceFileUpdate[]> {
  const current = await findSwitched(instancePath, installed)
  const switched = new Map(current.map((file, index) => [installed[index]!.path, file]))
  const added = new Set(updates.flatMap(({ file, operation }) => (operation.endsWith('add') ? [file] : [])))
  const renamed = renameSwitched(current, files)
  for (const [index, file] of files.entries()) {
    const { path, original } = renamed[index]!
    if (path === file.path) continue
    if (added.has(file)) await workspace.rename(file.path, path)
    Object.assign(file, { path, original })
  }
  return updates.map((update) => ({ ...update, file: (update.operation.endsWith('remove') && switched.get(update.file.path)) || update.file }))
}
