import type { ModGroup } from '../instances/ModGroup.ts'
import type { InstanceModsGroupState } from '../state/InstanceModsGroupState.ts'
import type { SharedState } from '../state/StateClass.ts'

export interface InstanceModsGroupServiceMethods {
  /** Returns the groups into which the user sorted an instance's mods. The state follows changes of their file. */
  getGroupState(instancePath: string): Promise<SharedState<InstanceModsGroupState>>
  /** Replaces all groups into which the user sorted the instance's mods. */
  updateModsGroups(instancePath: string, groups: Record<string, ModGroup>): Promise<void>
  /** Returns the rules by which mods of all instances are grouped: for each group's name, the ids of its mods. */
  getSharedGroupRules(): Promise<Record<string, string[]>>
  /** Adds rules by which mods of all instances are grouped. A mod in a new rule is removed from its former groups. */
  updateSharedGroupRules(rules: Record<string, string[]>): Promise<void>
}
