import { join } from 'node:path'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { getSwitchedPath, isOff } from '#shared/instances/switchedMods'
import { exists } from '../../files/presence.ts'
import { getGiven } from './pairFiles.ts'

/** Finds a file of an instance by its present name: switching a mod on or off renames it. */
export async function findSwitched(instancePath: string, file: InstalledFile): Promise<InstalledFile> {
  if (!file.path.startsWith('mods/') || (await exists(join(instancePath, file.path)))) return file
  const path = getSwitchedPath(file.path)
  return (await exists(join(instancePath, path))) ? { ...file, path, original: getGiven(file) } : file
}

/**
 * Gives a new mod the name that it will have: on or off as the player has switched the present one, or else as in the modpack, the
 * market or the friend's game.
 * @param before the present version, if it is from the same source
 * @param own the present versions that came from elsewhere
 * @param names of all new files, in small letters. Some modpacks have a mod twice, on and off
 */
export function followSwitch(now: InstalledFile, before: InstalledFile | undefined, own: InstanceFile[], names: ReadonlySet<string | undefined>) {
  const given = getGiven(now)
  const isChoice = before ? isOff(before) !== isOff(getGiven(before)) : own.length > 0
  const isToBeOff = isChoice ? [...own, ...(before ? [before] : [])].every(isOff) : isOff(given)
  const path = isToBeOff === isOff(given) ? given.path : getSwitchedPath(given.path)
  const isSwitched = path !== given.path && !names.has(path.toLowerCase())
  if (now.path === (isSwitched ? path : given.path)) return
  now.original = isSwitched ? { ...given } : undefined
  now.path = isSwitched ? path : given.path
}
