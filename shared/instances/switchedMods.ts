// Players switch mods off and on. The game passes over a mod whose name has this at its end.
const DISABLED = '.disabled'

export const isOff = ({ path }: { path: string }) => path.endsWith(DISABLED)

/** What a mod is called once it is switched. */
export const getSwitchedPath = (path: string) => (isOff({ path }) ? getPathWhenOn(path) : path + DISABLED)

/** What a mod is called while it is on. */
export const getPathWhenOn = (path: string) => (isOff({ path }) ? path.slice(0, -DISABLED.length) : path)

/** The name of a mod while it is on. Some disks ignore the case. */
export const getModName = ({ path }: { path: string }) => getPathWhenOn(path).toLowerCase()

/** Tells which files are at these paths, also when the player has switched them since the paths were written down. */
export function matchPaths(paths: string[]): (file: { path: string }) => boolean {
  const names = new Set(paths.map((path) => getModName({ path })))
  return (file) => names.has(getModName(file))
}

/**
 * Whether a mod loader reads what has this path in a game or a server. All else in the folder of the mods is what mods keep
 * there for themselves, such as ranks, permissions and caches.
 */
export const isModPath = (path: string) => /^mods\/[^./][^/]*\.(jar|zip|litemod)(\.disabled)?$/i.test(path)
