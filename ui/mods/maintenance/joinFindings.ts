/**
 * Joins the results of several searches in their order. `onFound` gets the results so far after each search, so that a slow market
 * delays no other.
 */
export async function joinFindings<Part, Whole>(searches: Promise<Part>[], join: (parts: Part[]) => Whole, onFound?: (found: Whole) => void): Promise<Whole> {
  const parts: Record<number, Part> = {}
  const find = async (search: Promise<Part>, place: number) => {
    parts[place] = await search
    onFound?.(join(Object.values(parts)))
  }
  await Promise.all(searches.map(find))
  return join(Object.values(parts))
}
