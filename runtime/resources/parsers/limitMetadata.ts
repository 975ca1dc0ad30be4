/**
 * Maximum number of values in the metadata of a mod, pack or world. All metadata is sent to every window, for hundreds of files.
 * Mods with dozens of nested mods need a third of this.
 */
const MAX_WEIGHT = 10_000
/** Number of characters in a text that count as another value. */
const TEXT_UNIT = 32
/** Number of levels of metadata on which parts can be removed: a list of mods, a mod, and a record in a mod. */
const DEPTH = 3

/** Removes the largest parts from metadata that exceeds the limit. */
export const limitMetadata = <Metadata extends object>(metadata: Metadata) => cut(metadata, MAX_WEIGHT, DEPTH) as Metadata

function cut(value: unknown, room: number, depth: number): unknown {
  if (weigh(value) <= room) return value
  if (typeof value !== 'object' || !value || depth === 0) return undefined
  const parts = listParts(value).map(([name, part]) => ({ name, part, weight: weigh(part) }))
  const isList = Array.isArray(value)
  const inTurn = isList ? parts : parts.toSorted((one, other) => one.weight - other.weight)
  const kept: Record<string, unknown> = {}
  for (const [index, { name, part }] of inTurn.entries()) {
    room -= weigh(name)
    // In a list of mods, each may have the same share of the limit.
    const share = isList ? room / (parts.length - index) : room
    if (share < 1) break
    const rest = cut(part, share, depth - 1)
    if (rest === undefined) continue
    kept[name] = rest
    room -= weigh(rest)
  }
  return isList ? Object.values(kept) : kept
}

/** Counts the values in metadata, but stops above the limit. */
function weigh(value: unknown): number {
  if (typeof value === 'string') return 1 + value.length / TEXT_UNIT
  if (typeof value !== 'object' || !value) return 1
  let weight = 1
  for (const [name, part] of listParts(value)) {
    weight += weigh(name) + weigh(part)
    if (weight > MAX_WEIGHT) break
  }
  return weight
}

/** A list longer than the limit need not be read to its end. */
const listParts = (value: object) => Object.entries(Array.isArray(value) ? value.slice(0, MAX_WEIGHT) : value)
