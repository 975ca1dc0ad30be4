/** A market in stored files, addresses and the names of fields. */
export type MarketName = 'modrinth' | 'curseforge'

/** Websites from which the launcher installs mods, packs and worlds. */
export enum MarketType {
  Modrinth = 0,
  CurseForge = 1,
}
