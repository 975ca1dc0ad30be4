export interface VersionMenuItem {
  /** The version. */
  name: string
  /** What else there is to know of it. */
  tag?: string
  /** The name of a colour, see `useColorCode`. */
  tagColor?: string
}

/** A list of versions, and how it is doing. */
export interface VersionMenuProps {
  items: VersionMenuItem[]
  /** The list is being fetched. */
  refreshing?: boolean
  error?: unknown
  disabled?: boolean
  /** Whether no version can be chosen, too; `clearText` says what that means. */
  isClearable?: boolean
  clearText?: string
  /** Says why there is no version. */
  emptyText?: string
  /** Whether the user can ask for more versions than are listed at first; `snapshotTooltip` says for which. */
  hasSnapshot?: boolean
  snapshot?: boolean
  snapshotTooltip?: string
}
