// Pages are not checked by the compiler when they run, and a wrong path could lead to the wrong folder.

export function requireString(value: unknown): asserts value is string {
  if (typeof value !== 'string') throw new TypeError(`Require a string! But get ${typeof value} ${JSON.stringify(value)}`)
}

export function requireObject(value: unknown): asserts value is object {
  if (typeof value !== 'object' || !value) throw new TypeError('Require a object!')
}
