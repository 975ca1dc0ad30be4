import { join } from 'node:path'
import type { InstalledFile } from '#shared/instances/InstanceFile'
import { identifyMod, isSameMod } from '#shared/instances/modIdentity'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import { exists } from '../../files/presence.ts'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import { isContentFile } from '../content/isContentFile.ts'
import { findSwitched, getGiven } from './keepSwitches.ts'
import { findCopied } from './ownMods.ts'

const identify = (files: InstalledFile[]) => files.filter(({ path }) => isContentFile(path)).map((file) => identifyMod(getGiven(file)))

/**
 * Leaves it to the player whether a mod or a pack of the modpack that they have deleted comes back with its next version.
 * @param installed what the last version put there
 * @param own what the player has of the mods that come
 */
export async function leaveDeleted(
  instancePath: string,
  installed: InstalledFile[],
  updates: InstanceFileUpdate[],
  own: InstanceFileUpdate[],
  resources: ResourceManager,
) {
  const isThere = await Promise.all(installed.map(({ path }) => exists(join(instancePath, path))))
  const gone = installed.filter(({ path }, index) => !isThere[index] && isContentFile(path))
  if (gone.length === 0) return updates
  const copied = await findCopied(instancePath, gone, installed, resources)
  const deleted = identify(gone)
  const present = identify([...installed.filter((_, index) => isThere[index]), ...own.map(({ file }) => file), ...copied])
  return updates.map((update) => {
    const [identity] = update.operation === 'add' ? identify([update.file]) : []
    const isAmong = (files: typeof deleted) => !!identity && files.some((file) => isSameMod(file, identity))
    return isAmong(deleted) && !isAmong(present) ? { ...update, isPlayersChoice: true } : update
  })
}

/**
 * Leaves out the new versions of what the player has deleted since they were asked for.
 * @param replaced what was there then
 */
export async function dropDeleted(instancePath: string, replaced: InstalledFile[], updates: InstanceFileUpdate[]): Promise<InstanceFileUpdate[]> {
  const isThere = await Promise.all((await findSwitched(instancePath, replaced)).map(({ path }) => exists(join(instancePath, path))))
  const deleted = identify(replaced.filter((_, index) => !isThere[index]))
  const present = identify(replaced.filter((_, index) => isThere[index]))
  return updates.filter(({ file, operation }) => {
    const [identity] = operation.endsWith('add') ? identify([file]) : []
    const isAmong = (files: typeof deleted) => !!identity && files.some((each) => isSameMod(each, identity))
    return !isAmong(deleted) || isAmong(present)
  })
}
