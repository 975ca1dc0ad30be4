export interface ModGroup {
  /** Colour of the group in the list of mods. Empty: none. */
  color: string
  /** File names of the mods in this group. */
  files: string[]
}
