import { join } from 'node:path'
import type { InstalledFile, InstanceFile } from '#shared/instances/InstanceFile'
import { getSwitchedPath, isOff } from '#shared/instances/switchedMods'
import { exists } from '../../files/presence.ts'
import { getOriginal, type FilePair } from './pairFiles.ts'

/** Finds a file of an instance by its present name: switching a mod on or off renames it. */
export async function findSwitched(instancePath: string, file: InstalledFile): Promise<InstalledFile> {
  if (!file.path.startsWith('mods/') || (await exists(join(instancePath, file.path)))) return file
  const path = getSwitchedPath(file.path)
  return (await exists(join(instancePath, path))) ? { ...file, path, original: getOriginal(file) } : file
}

/**
 * Whether a friend no longer has a mod that the player had on before, or has switched it off. It then stays on, as worlds would lose
 * its blocks, unless another version of it takes its place.
 */
export const isOwnAgain = ({ before, now }: FilePair) => !!before?.isOwn && !isOff(before) && (!now || isOff(getOriginal(now)))

/**
 * Gives a new mod the name that it will have: on or off as the player has switched the present one, or else as in the modpack, the
 * market or the friend's game. Called before the download, and again after it, as the player may have switched mods in the meantime.
 * The mod then still has its name from the first call.
 * @param before the present version, if it is from the same source
 * @param own the present versions that came from elsewhere
 * @param names of all new files, in small letters. Some modpacks have a mod twice, on and off
 */
export function keepEnabledState(now: InstalledFile, before: InstalledFile | undefined, own: InstanceFile[], names: ReadonlySet<string | undefined>) {
  const original = getOriginal(now)
  const isChoice = before ? isOff(before) !== isOff(getOriginal(before)) : own.length > 0
  const isToBeOff = isChoice ? [...own, ...(before ? [before] : [])].every(isOff) : isOff(original)
  const switched = getSwitchedPath(original.path)
  const isSwitched = isToBeOff !== isOff(original) && !names.has(switched.toLowerCase())
  Object.assign(now, isSwitched ? { path: switched, original: { ...original } } : { path: original.path, original: undefined })
}
