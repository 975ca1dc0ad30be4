export interface SideBarGroup {
  /** Unique id of the group. Differs from the paths of instances, which serve as ids in the same list. */
  id: string
  name: string
  /** Colour of the group. Empty for the default one. */
  color: string
  /** Paths of the instances in the group. */
  instances: string[]
}
