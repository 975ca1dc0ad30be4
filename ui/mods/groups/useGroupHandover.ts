import { InstanceModsGroupServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { addSuccessors } from './modGroups.ts'

/** Groups hold names of files. This keeps a mod in its group when another version of it comes under another name. */
export function useGroupHandover() {
  const { getGroupState, updateModsGroups } = useService(InstanceModsGroupServiceKey)

  async function handOver(instancePath: string, changes: [oldName: string, newName: string][]) {
    const { groups } = await getGroupState(instancePath)
    const changed = addSuccessors(groups, changes)
    if (changed !== groups) await updateModsGroups(instancePath, changed)
  }
  return (...given: Parameters<typeof handOver>) => handOver(...given).catch((error) => console.warn('Failed to keep mods in their groups.', error))
}
