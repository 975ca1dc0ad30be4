/** A named set of mod files on the mods page. */
export interface ModGroup {
  /** Empty for none. */
  color: string
  /** The names of the mod files. */
  files: string[]
}
