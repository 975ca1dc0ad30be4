// Suffix in the file names of disabled mods, which makes the game ignore them.
const DISABLED = '.disabled'

export const isOff = ({ path }: { path: string }) => path.endsWith(DISABLED)

/** Path of a mod after the user enables or disables it. */
export const getSwitchedPath = (path: string) => (isOff({ path }) ? getPathWhenOn(path) : path + DISABLED)

export const getPathWhenOn = (path: string) => (isOff({ path }) ? path.slice(0, -DISABLED.length) : path)

/** Name by which a mod is recognised, enabled or disabled: its path when enabled, in lower case, as some file systems ignore the case. */
export const getModName = ({ path }: { path: string }) => getPathWhenOn(path).toLowerCase()

/** Tells whether a file has one of these paths, enabled or disabled. */
export function matchPaths(paths: string[]): (file: { path: string }) => boolean {
  const names = new Set(paths.map((path) => getModName({ path })))
  return (file) => names.has(getModName(file))
}

/**
 * Whether mod loaders load the file with this path. Other content of the folder belongs to the mods, such as their permissions
 * and caches.
 */
export const isModPath = (path: string) => /^mods\/[^./][^/]*\.(jar|zip|litemod)(\.disabled)?$/i.test(path)
