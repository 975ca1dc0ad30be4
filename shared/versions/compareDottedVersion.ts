/** Sorts versions by their numbers: 1, 0 or -1. A version and a longer one with the same beginning are equal. */
export function compareDottedVersion(a: unknown, b: unknown): number {
  const left = String(a).split('.').map(Number)
  const right = String(b).split('.').map(Number)
  for (let index = 0; index < Math.min(left.length, right.length); index++) {
    // A number comes after anything that is none.
    const [first, second] = [left[index], right[index]].map((part) => (Number.isNaN(part) ? -Infinity : part))
    if (first !== second) return first > second ? 1 : -1
  }
  return 0
}
