/** The markets to search. Each category belongs to one market, so those without a chosen category are left out. FTB has no categories. */
export function getSearchedMarkets(modrinthCategories: string[], curseforgeCategory: number | undefined) {
  const [modrinth, curseforge] = [modrinthCategories.length > 0, !!curseforgeCategory]
  return modrinth || curseforge ? { modrinth, curseforge, ftb: false } : { modrinth: true, curseforge: true, ftb: true }
}
