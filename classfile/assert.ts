/** Throws if a value is missing or empty. */
export function assert(value: unknown): asserts value {
  if (!value) throw new Error('nullptr')
}
