import { InstanceModsGroupServiceKey } from '#shared/services/keys'
import { useService } from '../../shell/services/useService.ts'
import { addSuccessors } from './modGroups.ts'

/** Keeps mods in their groups when a new version has another file name, as groups contain file names. */
export function useGroupHandover() {
  const { getGroupState, updateModsGroups } = useService(InstanceModsGroupServiceKey)

  async function handOver(instancePath: string, changes: [oldName: string, newName: string][]) {
    const { groups } = await getGroupState(instancePath)
    const changed = addSuccessors(groups, changes)
    if (changed !== groups) await updateModsGroups(instancePath, changed)
  }
  return (...given: Parameters<typeof handOver>) => handOver(...given).catch((error) => console.warn('Failed to keep mods in their groups.', error))
}
