import { isNameForWindows } from '#shared/util/fileNames'

/** Whether this system can store a file with this path, which comes from another system. */
export const isStorable = (path: string) => process.platform !== 'win32' || path.split(/[\\/]/).every(isNameForWindows)
