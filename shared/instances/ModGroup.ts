export interface ModGroup {
  /** Empty for none. */
  color: string
  /** Names of the mods' files. */
  files: string[]
}
