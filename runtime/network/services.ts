// Every address outside of this machine that the launcher may contact.

/** The game's libraries, in the layout of a Maven repository. */
export const GAME_LIBRARIES = 'https://libraries.minecraft.net/'

/** Forge, and the libraries that only Forge uses. */
export const FORGE_MAVEN = 'https://maven.minecraftforge.net/'
