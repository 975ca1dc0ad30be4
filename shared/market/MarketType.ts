/** Where mods, packs and worlds come from. */
export enum MarketType {
  Modrinth = 0,
  CurseForge = 1,
}
