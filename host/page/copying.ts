import { parse, stringify } from 'devalue'

/**
 * Writes a value so that the other side gets a copy of it. Keys without a value, bytes, dates, maps and repeated
 * references survive; class instances and errors arrive as plain records of their fields; methods stay behind.
 */
export function encode(value: unknown): string {
  return stringify(value, undefined, {
    operations: {
      // A record may have a field of this name; waiting for it is not the business of copying.
      isThenable: () => false,
      shapeOf: (record) => ({ kind: 'plain', keys: getFields(record) }),
    },
  })
}

export const decode = (text: string): any => parse(text)

function getFields(record: Record<string, unknown>): string[] {
  const names = Object.keys(record).filter((name) => typeof record[name] !== 'function' && name !== '__proto__')
  // What tells most about an error is not among its enumerable fields.
  return record instanceof Error ? [...new Set(['name', 'message', 'stack', ...names])] : names
}
