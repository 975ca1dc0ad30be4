const platform = globalThis.window?.windowController?.platform

/** What stands between the names in a path on this system. */
export const SEPARATOR = platform === 'win32' ? '\\' : '/'

/** Whether names that differ in case alone are those of one file. */
export const ignoresCase = platform === 'win32' || platform === 'darwin'

/** The last name in a path. */
export const basename = (path: string, separator = SEPARATOR) => path.slice(path.lastIndexOf(separator) + 1)
