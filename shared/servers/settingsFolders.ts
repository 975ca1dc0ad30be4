/**
 * Folders with the settings and scripts of mods. A server needs the same ones: blocks that a script defines would otherwise
 * disappear from the world.
 */
export const SETTINGS_FOLDERS = ['config', 'defaultconfigs', 'kubejs', 'scripts']
