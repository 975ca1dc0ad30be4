import { isNameForWindows } from '#shared/util/fileNames'

/** Whether this system can keep a file under such a path, which comes from another one. */
export const isStorable = (path: string) => process.platform !== 'win32' || path.split(/[\\/]/).every(isNameForWindows)
