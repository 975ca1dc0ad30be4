// URLs of other services that both pages and the main process use.

/** A community mirror of the game's files, which is faster within China. */
export const BMCL_MIRROR_URL = 'https://bmclapi2.bangbang93.com'

/** Server that lists the versions of the game. */
export const GAME_META = 'https://piston-meta.mojang.com'

export const GAME_NEWS = 'https://launchercontent.mojang.com'

/** Servers that list the versions of the mod loaders Fabric and Quilt, and the libraries of each version. */
export const FABRIC_META = 'https://meta.fabricmc.net'
export const QUILT_META = 'https://meta.quiltmc.org'

/** Website that lists the versions of the mod loader Forge, as HTML pages. */
export const FORGE_DOWNLOADS = 'https://files.minecraftforge.net'

/** Maven repository of the mod loader NeoForge, which also has an API that lists the versions. */
export const NEOFORGED_MAVEN = 'https://maven.neoforged.net'

/** Server that describes the current version of LabyMod and the game versions that it supports. */
export const LABYMOD_RELEASES = 'https://releases.r2.labymod.net'

/** Website of OptiFine. It has no API, so the launcher reads versions and downloads from the pages. */
export const OPTIFINE = 'https://optifine.net'

/** APIs for the modpacks of Feed The Beast. */
export const FTB_MODPACKS = ['https://api.feed-the-beast.com/v1/modpacks', 'https://api.modpacks.ch']

export const ELYBY_ACCOUNTS = 'https://authserver.ely.by/api/authlib-injector'

/** Search of a Chinese wiki about mods, which finds the article about a mod by the mod's name. */
export const MOD_ENCYCLOPEDIA = 'https://search.mcmod.cn/s'

/** Websites of the game and its mod loaders, for links. */
export const HOME_PAGES = {
  minecraft: 'https://www.minecraft.net',
  forge: 'https://github.com/MinecraftForge/MinecraftForge',
  neoForged: 'https://github.com/neoforged/NeoForge',
  fabric: 'https://fabricmc.net',
  quilt: 'https://quiltmc.org',
  optifine: OPTIFINE,
  labyMod: 'https://www.labymod.net',
}
