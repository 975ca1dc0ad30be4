import type { InstanceFile } from '#shared/instances/InstanceFile'
import type { InstanceFileUpdate } from '#shared/services/InstanceInstallService'
import type { ResourceManager } from '../../resources/ResourceManager.ts'
import type { GetDigest } from './computeFileUpdates.ts'
import type { InstallWorkspace } from './InstallWorkspace.ts'
import { getSwitchedPath, isOff } from './keepSwitches.ts'
import { compareMods, getAddedMods, makeRoom } from './ownMods.ts'

/**
 * Has the mods of a friend take the places of those that the player has of them. Each stays on or off as the player has it.
 * @param files all that is to be had of the friend
 * @param updates what is to change, with the new files waiting in the workspace
 */
export async function joinFriendMods(
  files: InstanceFile[],
  updates: InstanceFileUpdate[],
  workspace: InstallWorkspace,
  resources: ResourceManager,
  getDigest: GetDigest,
): Promise<InstanceFileUpdate[]> {
  const added = getAddedMods(updates)
  if (added.length === 0) return updates
  const { present, newIds, isOutdated } = await compareMods(files, added, workspace, resources)
  if (present.length === 0) return updates
  const digests = new Map(await Promise.all(present.map(async (mod) => [mod, await getDigest(mod.file, 'sha1')] as const)))
  const isAdded = (sha1?: string) => added.some(({ file }) => file.hashes.sha1 === sha1)
  const outdated = present.filter((mod) => !isAdded(digests.get(mod)) && isOutdated(mod))

  const joined: InstanceFileUpdate[] = []
  for (const update of updates) {
    const { file } = update
    const ids = newIds.get(file)
    // The player has this very file under another name.
    if (ids && [...digests.values()].includes(file.hashes.sha1)) continue
    const earlier = outdated.filter((mod) => mod.ids.some((id) => ids?.includes(id)))
    const path = getSwitchedPath(file.path)
    if (earlier.length === 0 || earlier.every(isOff) === isOff(file) || files.some((listed) => listed.path.toLowerCase() === path.toLowerCase())) {
      joined.push(update)
      continue
    }
    await workspace.rename(file.path, path)
    joined.push({ file: { ...file, path }, operation: 'backup-add' })
  }
  const taken = new Set(joined.map(({ file }) => file.path))
  return [...joined, ...outdated.filter(({ path }) => !taken.has(path)).map(makeRoom)]
}
