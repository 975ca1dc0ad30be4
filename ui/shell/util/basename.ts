/** What stands between the names in a path on this system. */
export const SEPARATOR = globalThis.navigator?.platform.startsWith('Win') ? '\\' : '/'

/** The last name in a path. */
export const basename = (path: string, separator = SEPARATOR) => path.slice(path.lastIndexOf(separator) + 1)
