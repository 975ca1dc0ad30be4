/** A statement has room for some thousand values. */
const SLICE_SIZE = 1000

/** Runs a statement for a part of a long list after the other. */
export async function inSlices<Item, Row>(items: Item[], run: (slice: Item[]) => Promise<Row[]>, size = SLICE_SIZE): Promise<Row[]> {
  const rows: Row[][] = []
  for (let start = 0; start < items.length; start += size) rows.push(await run(items.slice(start, start + size)))
  return rows.flat()
}
