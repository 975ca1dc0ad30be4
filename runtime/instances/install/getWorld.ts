/** The folder of the world that a file of an instance belongs to, if any. */
export const getWorld = (path: string): string | undefined => /^(saves\/[^/]+)\//.exec(path)?.[1]
