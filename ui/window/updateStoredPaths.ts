import { tryParseJson } from '#shared/util/tryParseJson'

/** Adapts all stored paths after the user has moved the game data folder. Checks every entry, as any page may have stored a path. */
export function updateStoredPaths(storage: Storage, from: string, to: string) {
  function movePath(path: string): string {
    const rest = path.slice(from.length)
    if (!path.startsWith(from) || !/^([\\/]|$)/.test(rest)) return path
    // Convert the separators, as the data may have been moved from Windows to another system.
    return to + (from.includes('\\') && !to.includes('\\') ? rest.replaceAll('\\', '/') : rest)
  }

  function move(value: unknown): unknown {
    if (typeof value === 'string') return movePath(value)
    if (Array.isArray(value)) return value.map(move)
    if (typeof value !== 'object' || !value) return value
    return Object.fromEntries(Object.entries(value).map(([key, member]) => [movePath(key), move(member)]))
  }

  function moveText(text: string): string {
    const value = tryParseJson(text)
    if (value === undefined) return movePath(text)
    const moved = JSON.stringify(move(value))
    return moved === JSON.stringify(value) ? text : moved
  }

  for (const key of Object.keys(storage)) {
    const text = storage.getItem(key)!
    // A key in the local storage about a single instance contains its path: "name?instance=path" or "name:path".
    const newKey = key.replace(/(?<=[=:]).+$/s, movePath)
    const newText = moveText(text)
    if (newKey === key && newText === text) continue
    storage.removeItem(key)
    storage.setItem(newKey, newText)
  }
}
