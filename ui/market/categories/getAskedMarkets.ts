/** A category of one market says nothing to the others: they are left out, unless they have one chosen as well. FTB has none. */
export function getAskedMarkets(modrinthCategories: string[], curseforgeCategory: number | undefined) {
  const [modrinth, curseforge] = [modrinthCategories.length > 0, !!curseforgeCategory]
  return modrinth || curseforge ? { modrinth, curseforge, ftb: false } : { modrinth: true, curseforge: true, ftb: true }
}
