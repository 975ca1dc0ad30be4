/** A named set of mod files on the mods page. */
export interface ModGroup {
  /** Empty for none. */
  color: string
  /** The names of the mod files. */
  files: string[]
  /** The SHA-1 of their content, by their names, as far as the page has seen them. */
  hashes?: Record<string, string>
}
