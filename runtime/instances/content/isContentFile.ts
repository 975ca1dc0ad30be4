/** Whether a path in an instance is that of a mod or a pack. Markets only know these, so only their metadata is stored. */
export const isContentFile = (path: string) => /^(mods|resourcepacks|shaderpacks)\/.*(?<!\.txt)$/.test(path)

/**
 * Whether a path in an instance is that of an archive of a mod or a pack. Games never write into these, but they may into all other files.
 * Markets only have archives, so the many files of an unpacked pack need not be read for them.
 */
export const isContentArchive = (path: string) => isContentFile(path) && /\.(jar|zip|litemod)(\.disabled)?$/i.test(path)
