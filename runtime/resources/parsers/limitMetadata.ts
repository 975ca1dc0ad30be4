/**
 * How much a file may say of itself. All of it goes into the index and to every window, for each of hundreds of files. Mods that
 * carry dozens of others say a third of this.
 */
const MAX_WEIGHT = 10_000
/** So many characters cost about as much as another value. */
const TEXT_UNIT = 32
/** In a list of mods, each is a record, and has records in it. */
const DEPTH = 3

/** Leaves out the largest parts of what a file says, where it says more than any has to. */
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
    // In a list of mods, none counts more than the others.
    const share = isList ? room / (parts.length - index) : room
    if (share < 1) break
    const rest = cut(part, share, depth - 1)
    if (rest === undefined) continue
    kept[name] = rest
    room -= weigh(rest)
  }
  return isList ? Object.values(kept) : kept
}

/** What is too heavy anyway is not weighed to the end. */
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

/** Of more parts than there is room for, the rest need not be looked at. */
const listParts = (value: object) => Object.entries(Array.isArray(value) ? value.slice(0, MAX_WEIGHT) : value)
