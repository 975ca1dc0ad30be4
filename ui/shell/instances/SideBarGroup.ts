/** Instances that the user put together. */
export interface SideBarGroup {
  /** Never looks like a path. */
  id: string
  name: string
  /** Empty for the look of the side bar. */
  color: string
  /** The paths of its instances. */
  instances: string[]
}
