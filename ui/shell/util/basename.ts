const platform = globalThis.window?.windowController?.platform

export const SEPARATOR = platform === 'win32' ? '\\' : '/'

/** Whether, on this system, file names that differ only in case mean the same file. */
export const ignoresCase = platform === 'win32' || platform === 'darwin'

export const basename = (path: string, separator = SEPARATOR) => path.slice(path.lastIndexOf(separator) + 1)
