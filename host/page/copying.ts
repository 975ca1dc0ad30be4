import { parse, stringify } from 'devalue'

type Path = (string | number)[]

/** First character of a text that is plain JSON. Others are written by `devalue`. */
const PLAIN = '='

/**
 * Writes a value as text for the other process. Keys with `undefined`, bytes, dates, maps and repeated references are kept. Class
 * instances and errors become plain records of their fields.
 */
export function encode(value: unknown): string {
  // Most values are plain, and JSON is ten times as fast with long lists.
  const emptyKeys: Path[] = []
  if (isPlain(value, [], emptyKeys, new Set())) return PLAIN + JSON.stringify([value, emptyKeys])
  return stringify(value, undefined, {
    operations: {
      // A record with a field called "then" is copied like any other, and not awaited like a promise.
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

/** Reads only own fields: with "__proto__" in a path, a page could change `Object.prototype`. */
function getOwn(parent: any, key: string | number): any {
  if (!Object.hasOwn(parent, key)) throw new Error(`The copy has no "${key}"`)
  return parent[key]
}

/**
 * Whether JSON can represent the value.
 * @param path keys that lead to the value
 * @param emptyKeys is filled with the paths of `undefined` fields, which JSON leaves out
 * @param seen objects and arrays met before: JSON cannot represent repeated ones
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
  // An error's name, message and stack are not enumerable.
  return record instanceof Error ? [...new Set(['name', 'message', 'stack', ...names])] : names
}
