/**
 * Folders with the settings and scripts of mods. A server needs the same: blocks that a script defines would disappear from the world
 * without it.
 */
export const SETTINGS_FOLDERS = ['config', 'defaultconfigs', 'kubejs', 'scripts']
