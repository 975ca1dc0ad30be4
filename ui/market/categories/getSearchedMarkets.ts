/** Each category belongs to one market, so the markets without a chosen category are left out. FTB has none. */
export function getSearchedMarkets(modrinthCategories: string[], curseforgeCategory: number | undefined) {
  const [modrinth, curseforge] = [modrinthCategories.length > 0, !!curseforgeCategory]
  return modrinth || curseforge ? { modrinth, curseforge, ftb: false } : { modrinth: true, curseforge: true, ftb: true }
}
