// Arguments from pages are not type-checked at runtime, and a wrong path could change the wrong folder.

export function requireString(value: unknown): asserts value is string {
  if (typeof value !== 'string') throw new TypeError(`Require a string! But get ${typeof value} ${JSON.stringify(value)}`)
}

export function requireObject(value: unknown): asserts value is object {
  if (typeof value !== 'object' || !value) throw new TypeError('Require a object!')
}
