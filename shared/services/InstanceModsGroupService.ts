import type { ModGroup } from '../instances/ModGroup.ts'
import type { InstanceModsGroupState } from '../state/InstanceModsGroupState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface InstanceModsGroupServiceMethods {
  /** Returns the groups into which the user sorted an instance's mods. The state follows changes of their file. */
  getGroupState(instancePath: string): Promise<SharedState<InstanceModsGroupState>>
  /** Replaces all groups of the instance. */
  updateModsGroups(instancePath: string, groups: Record<string, ModGroup>): Promise<void>
  /** Returns the rules for all instances: for each group's name, the ids of its mods. */
  getSharedGroupRules(): Promise<Record<string, string[]>>
  /** Adds these rules to the existing ones. A mod in a new rule is removed from its former groups. */
  updateSharedGroupRules(rules: Record<string, string[]>): Promise<void>
}
