import type { ModGroup } from '../instances/ModGroup.ts'

export class InstanceModsGroupState {
  static readonly stateName = 'InstanceModsGroupState'
  static readonly mutations = ['groupsSet'] as const

  /** Groups into which the user sorted the instance's mods, by name. */
  groups: Record<string, ModGroup> = {}

  groupsSet(groups: Record<string, ModGroup>) {
    this.groups = groups
  }
}
