import { statSync } from 'node:fs'

// Editors keep the linter running for hours. What it has read once would let it refuse a text or an export that has come since.

/** For so many milliseconds it takes for granted that nothing has changed: in one run over all files, each asks for the same. */
const INTERVAL = 1000

/** Keeps what a function finds out, and after a while lets it look again, with what it found last. */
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

/** Keeps what a function reads out of a file until that file changes. */
export function rememberFile(read) {
  const find = remember((file, last) => {
    const changed = statSync(file, { throwIfNoEntry: false })?.mtimeMs
    return last && last.changed === changed ? last : { changed, content: read(file) }
  })
  return (file) => find(file).content
}
