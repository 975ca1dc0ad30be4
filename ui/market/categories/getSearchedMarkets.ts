/** The markets to search: all, or only those of the chosen categories. FTB has no categories. */
export function getSearchedMarkets(modrinthCategories: string[], curseforgeCategory: number | undefined) {
  const [modrinth, curseforge] = [modrinthCategories.length > 0, !!curseforgeCategory]
  return modrinth || curseforge ? { modrinth, curseforge, ftb: false } : { modrinth: true, curseforge: true, ftb: true }
}
