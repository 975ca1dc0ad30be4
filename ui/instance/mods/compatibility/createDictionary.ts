/** A record for keys that come from mods. Unlike a plain one it has no "constructor" or "__proto__" of its own. */
export const createDictionary = <Value>(): Record<string, Value> => Object.create(null)
