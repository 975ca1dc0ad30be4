/**
 * Draws from a copy without putting back, so the given list stays unchanged, no position comes
 * twice, and a list of one or none gives one or none.
 */
export function pickTwoAtRandom<Item>(items: Item[]): Item[] {
  const rest = [...items]
  return Array.from({ length: Math.min(2, items.length) }, () => rest.splice(Math.floor(Math.random() * rest.length), 1)[0]!)
}
