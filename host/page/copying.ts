import { parse, stringify } from 'devalue'

type Path = (string | number)[]

/** Stands before what JSON alone can carry. */
const PLAIN = '='

/**
 * Writes a value so that the other side gets a copy of it. Keys without a value, bytes, dates, maps and repeated
 * references survive; class instances and errors arrive as plain records of their fields; methods stay behind.
 */
export function encode(value: unknown): string {
  // Long lists are mostly plain, and go so in a tenth of the time: everybody waits for it.
  const emptyKeys: Path[] = []
  if (isPlain(value, [], emptyKeys, new Set())) return PLAIN + JSON.stringify([value, emptyKeys])
  return stringify(value, undefined, {
    operations: {
      // A record may have a field of this name; waiting for it is not the business of copying.
      isThenable: () => false,
      shapeOf: (record) => ({ kind: 'plain', keys: getFields(record) }),
    },
  })
}

export function decode(text: string): any {
  if (!text.startsWith(PLAIN)) return parse(text)
  const [value, emptyKeys]: [any, Path[]] = JSON.parse(text.slice(PLAIN.length))
  for (const path of emptyKeys) {
    const record = path.slice(0, -1).reduce(getOwn, value)
    record[path.at(-1)!] = undefined
  }
  return value
}

/** A page may write whatever it likes, but must not lead to what all records share. */
function getOwn(parent: any, key: string | number): any {
  if (!Object.hasOwn(parent, key)) throw new Error(`The copy has no "${key}"`)
  return parent[key]
}

/**
 * Whether JSON can carry the value.
 * @param path where it stands
 * @param emptyKeys gets the places of the keys without a value, which JSON leaves out
 * @param seen the records and lists that were met before
 */
function isPlain(value: unknown, path: Path, emptyKeys: Path[], seen: Set<object>): boolean {
  if (typeof value === 'number') return Number.isFinite(value) && !Object.is(value, -0)
  if (typeof value !== 'object') return typeof value === 'string' || typeof value === 'boolean'
  if (value === null) return true
  if (seen.has(value)) return false
  seen.add(value)

  const depth = path.length
  const isChildPlain = (key: string | number, child: unknown) => {
    path[depth] = key
    return isPlain(child, path, emptyKeys, seen)
  }
  if (Array.isArray(value)) {
    for (let index = 0; index < value.length; index++) if (!isChildPlain(index, value[index])) return false
  } else {
    if (Object.getPrototypeOf(value) !== Object.prototype) return false
    for (const [key, child] of Object.entries(value)) {
      if (key === '__proto__') return false
      if (child === undefined) emptyKeys.push([...path.slice(0, depth), key])
      else if (!isChildPlain(key, child)) return false
    }
  }
  path.length = depth
  return true
}

function getFields(record: Record<string, unknown>): string[] {
  const names = Object.keys(record).filter((name) => typeof record[name] !== 'function' && name !== '__proto__')
  // What tells most about an error is not among its enumerable fields.
  return record instanceof Error ? [...new Set(['name', 'message', 'stack', ...names])] : names
}
