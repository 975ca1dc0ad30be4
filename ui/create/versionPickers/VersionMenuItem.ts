export interface VersionMenuItem {
  /** The version, such as "1.20.1". */
  name: string
  /** Additional text about the version, such as "stable". */
  tag?: string
  /** Name of a colour, see `useColorCode`. */
  tagColor?: string
}

export interface VersionMenuProps {
  items: VersionMenuItem[]
  refreshing?: boolean
  error?: unknown
  disabled?: boolean
  /** Whether the user may also choose no version. `clearText` describes that choice. */
  isClearable?: boolean
  clearText?: string
  emptyText?: string
  /** Whether there is a button that also lists unstable versions. `snapshotTooltip` describes it. */
  hasSnapshot?: boolean
  snapshot?: boolean
  snapshotTooltip?: string
}
