/**
 * Joins what several searches find, in their order. Whenever one has ended, all that is known by then is told: a market that
 * keeps silent holds up nothing that the other one says.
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
