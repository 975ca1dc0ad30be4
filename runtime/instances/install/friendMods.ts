import type { InstanceFile } from '#shared/instances/InstanceFile'
import { getModName, getSwitchedPath, isOff } from '#shared/instances/switchedMods'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { GetDigest } from './computeFileUpdates.ts'
import { readGivenMods } from './givenMods.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { comesOff } from './keepSwitches.ts'
import { compareMods, getAddedMods, makeRoom } from './ownMods.ts'

/** What a friend has. */
interface FriendFiles {
  friend: string
  /** Those that the player takes. */
  files: InstanceFile[]
  /** The paths of the mods that the player leaves. */
  untouched?: string[]
}

/**
 * Has the mods of a friend take the places of those that the player has of them. What the player has as the friend gave it
 * follows the friend: on, off or gone. All else stays on or off as the player has it.
 * @param updates what is to change, with the new files waiting in the workspace
 */
export async function joinFriendMods(
  { friend, files, untouched = [] }: FriendFiles,
  updates: InstanceFileUpdate[],
  workspace: InstallWorkspace,
  resources: ResourceManager,
  getDigest: GetDigest,
): Promise<InstanceFileUpdate[]> {
  // Who leaves all mods alone keeps those that the friend has deleted, too.
  if (!files.some(({ path }) => path.startsWith('mods/'))) return updates
  const added = getAddedMods(updates)
  const given = new Map((await readGivenMods(workspace.getTarget(''), friend)).map((mod) => [getModName(mod), mod]))
  if (added.length === 0 && given.size === 0) return updates
  const { present: found, newIds, isOutdated } = await compareMods(files, added, workspace, resources)
  const present = await Promise.all(
    found.map(async (mod) => {
      const sha1 = await getDigest(mod.file, 'sha1')
      const last = given.get(getModName(mod))
      const isGiven = !!sha1 && last?.hashes.sha1 === sha1
      return { ...mod, sha1, isOff: isOff(mod), wasOff: isGiven ? isOff(last) : undefined }
    }),
  )

  const isAdded = (sha1?: string) => added.some(({ file }) => file.hashes.sha1 === sha1)
  const outdated = present.filter((mod) => !isAdded(mod.sha1) && isOutdated(mod))
  const joined: InstanceFileUpdate[] = []
  const removed = outdated.map(makeRoom)
  for (const update of updates) {
    const { file } = update
    const ids = newIds.get(file)
    // The player may have this very file under another name.
    const same = ids ? present.filter(({ sha1 }) => sha1 === file.hashes.sha1) : []
    // Whoever plays with one version, and keeps another switched off beside it, has the mod on.
    const earlier = [...same, ...outdated.filter((mod) => mod.ids.some((id) => ids?.includes(id)))]
    const isToBeOff = comesOff(file, earlier)
    if (same.length > 0 && same.every((mod) => mod.isOff === isToBeOff)) continue
    removed.push(...same.map(makeRoom))
    const path = getSwitchedPath(file.path)
    if (isToBeOff === isOff(file) || files.some((listed) => listed.path.toLowerCase() === path.toLowerCase())) {
      joined.push(update)
      continue
    }
    await workspace.rename(file.path, path)
    joined.push({ file: { ...file, path }, operation: 'backup-add' })
  }

  const shared = new Set([...files, ...outdated, ...untouched.map((path) => ({ path }))].map(getModName))
  const isShared = (name: string) => shared.has(name) || isAdded(given.get(name)?.hashes.sha1)
  // A friend who shares only a few of the mods of last time, such as one that was mended, still has the others.
  const isWhole = [...given.keys()].filter(isShared).length >= given.size / 2
  const dropped = present.filter((mod) => isWhole && mod.isOff === mod.wasOff && !isShared(getModName(mod)))
  removed.push(...dropped.map(makeRoom))
  const taken = new Set(joined.map(({ file }) => file.path))
  return [...joined, ...removed.filter(({ file }) => !taken.has(file.path))]
}
