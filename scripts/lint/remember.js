import { statSync } from 'node:fs'

// Caches for the linter's rules. Editors keep the linter running for hours, so cached results have to expire.

/** Time for which a result is reused without a check, in ms. */
const INTERVAL = 1000

/** Caches the results of a function by its argument. After `INTERVAL`, the function is called again with its last result. */
export function remember(find) {
  const known = new Map()
  return (key) => {
    const last = known.get(key)
    if (last && Date.now() - last.time < INTERVAL) return last.result
    const result = find(key, last?.result)
    known.set(key, { result, time: Date.now() })
    return result
  }
}

/** Caches the result of reading a file until the file changes. */
export function rememberFile(read) {
  const find = remember((file, last) => {
    const changed = statSync(file, { throwIfNoEntry: false })?.mtimeMs
    return last && last.changed === changed ? last : { changed, content: read(file) }
  })
  return (file) => find(file).content
}
