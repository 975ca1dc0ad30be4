/** Creates a record for keys from mods. Unlike `{}`, it inherits no keys such as "constructor" and "__proto__". */
export const createDictionary = <Value>(): Record<string, Value> => Object.create(null)
