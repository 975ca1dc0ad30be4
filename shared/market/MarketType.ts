/** Name of a market in URLs, and of the field with its ids in records such as `InstanceFile`. */
export type MarketName = 'modrinth' | 'curseforge'

/** Websites from which the launcher installs mods, packs and worlds. */
export enum MarketType {
  Modrinth = 0,
  CurseForge = 1,
}
