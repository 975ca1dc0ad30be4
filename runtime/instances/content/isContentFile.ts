/** Whether a file, by its path in the instance, is a mod or a pack: markets know those, and the index keeps what they say. */
export const isContentFile = (path: string) => /^(mods|resourcepacks|shaderpacks)\/.*(?<!\.txt)$/.test(path)
