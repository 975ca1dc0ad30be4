import type { ModGroup } from '../instances/ModGroup.ts'
import type { InstanceModsGroupState } from '../state/InstanceModsGroupState.ts'
import type { SharedState } from '../state/StateClass.ts'

/** Keeps the named groups into which players sort the mods of an instance. */
export interface InstanceModsGroupServiceMethods {
  /** The groups, kept current with their file. */
  getGroupState(instancePath: string): Promise<SharedState<InstanceModsGroupState>>
  /** Replaces all groups of the instance. */
  updateModsGroups(instancePath: string, groups: Record<string, ModGroup>): Promise<void>
  /** For each group's name the ids of the mods that belong to it in every instance. */
  getSharedGroupRules(): Promise<Record<string, string[]>>
  /** Adds rules. A mod that they name leaves the groups that had it before. */
  updateSharedGroupRules(rules: Record<string, string[]>): Promise<void>
}
