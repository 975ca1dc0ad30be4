/**
 * Where the mods of a game, and whoever made its modpack, keep what they are set to. A server needs the same: blocks that
 * come from a script would go out of the player's world without it.
 */
export const SETTINGS_FOLDERS = ['config', 'defaultconfigs', 'kubejs', 'scripts']
