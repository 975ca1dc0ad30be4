/** Number of items for one SQL statement. SQLite limits the number of values, and an item can have several. */
const STATEMENT_SIZE = 1000

export async function inSlices<Item, Row>(items: Item[], run: (slice: Item[]) => Promise<Row[]>, size = STATEMENT_SIZE): Promise<Row[]> {
  const rows: Row[][] = []
  for (let start = 0; start < items.length; start += size) rows.push(await run(items.slice(start, start + size)))
  return rows.flat()
}
