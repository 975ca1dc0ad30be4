// Outside addresses that pages and the main process both know.

/** A community mirror of the game's files, fast within China. */
export const BMCL_MIRROR_URL = 'https://bmclapi2.bangbang93.com'

/** The versions of the game. */
export const GAME_META = 'https://piston-meta.mojang.com'

/** What the game's makers tell about it. */
export const GAME_NEWS = 'https://launchercontent.mojang.com'

/** The versions of the mod loaders Fabric and Quilt, and what each is made of. */
export const FABRIC_META = 'https://meta.fabricmc.net'
export const QUILT_META = 'https://meta.quiltmc.org'

/** Lists the versions of the mod loader Forge, as pages for people. */
export const FORGE_DOWNLOADS = 'https://files.minecraftforge.net'

/** The mod loader NeoForge, in the layout of a Maven repository, with an interface that lists versions. */
export const NEOFORGED_MAVEN = 'https://maven.neoforged.net'

/** The current version of LabyMod, and the versions of the game that it is made for. */
export const LABYMOD_RELEASES = 'https://releases.r2.labymod.net'

/** OptiFine has no service for programs: its versions and files are read from the pages of its site. */
export const OPTIFINE = 'https://optifine.net'

/** The modpacks of Feed The Beast. */
export const FTB_MODPACKS = ['https://api.feed-the-beast.com/v1/modpacks', 'https://api.modpacks.ch']

/** The authentication server of Ely.by. */
export const ELYBY_ACCOUNTS = 'https://authserver.ely.by/api/authlib-injector'

/** Explains what mods do and how, and finds the article about one by its name. Written by players, in Chinese. */
export const MOD_ENCYCLOPEDIA = 'https://search.mcmod.cn/s'

/** What people read about the game and its mod loaders. */
export const HOME_PAGES = {
  minecraft: 'https://www.minecraft.net',
  forge: 'https://github.com/MinecraftForge/MinecraftForge',
  neoForged: 'https://github.com/neoforged/NeoForge',
  fabric: 'https://fabricmc.net',
  quilt: 'https://quiltmc.org',
  optifine: OPTIFINE,
  labyMod: 'https://www.labymod.net',
}
