/** Whether a path in an instance is that of a mod or a pack. Markets only know these, so only their metadata is stored. */
export const isContentFile = (path: string) => /^(mods|resourcepacks|shaderpacks)\/.*(?<!\.txt)$/.test(path)
