/** Websites from which the launcher installs mods, packs and worlds. */
export enum MarketType {
  Modrinth = 0,
  CurseForge = 1,
}
