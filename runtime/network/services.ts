// The addresses outside of this machine that only the main process contacts. Those that pages ask too are in shared/network.

/** The game's libraries, in the layout of a Maven repository. */
export const GAME_LIBRARIES = 'https://libraries.minecraft.net/'

/** The libraries of the whole Java world, in the same layout. */
export const MAVEN_CENTRAL = 'https://repo1.maven.org/maven2/'

/** The game's sounds, languages and pictures, each named by its digest. */
export const GAME_ASSETS = 'https://resources.download.minecraft.net'

/** Which Java the game's makers offer for each system. */
export const JAVA_RUNTIMES = 'https://piston-meta.mojang.com/v1/products/java-runtime/2ec0cc96c44e5a76b9c8b7c39df7210883d12871/all.json'

/** The builds of Zulu, a Java that is there for systems which the game's makers leave out. */
export const ZULU_BUILDS = 'https://cdn.azul.com/zulu/bin/'

/** Where the maker keeps a newer list of these builds. None: nobody is asked, and the built-in list holds. */
export const ZULU_CATALOGUE = ''

/** Forge, and the libraries that only Forge uses. */
export const FORGE_MAVEN = 'https://maven.minecraftforge.net/'

/** The mod loader LiteLoader, in the layout of a Maven repository. */
export const LITELOADER_RELEASES = 'https://repo.mumfrey.com/content/repositories/liteloader/'
export const LITELOADER_SNAPSHOTS = 'https://dl.liteloader.com/versions/'

/**
 * The mods and modpacks of CurseForge. Its operator gives a key to each program that uses it;
 * without one, CurseForge refuses every request.
 */
export const CURSEFORGE_API = 'https://api.curseforge.com'
export const CURSEFORGE_API_KEY = process.env.CURSEFORGE_API_KEY ?? ''

/** The mods and modpacks of Modrinth, which answers everybody, and the pages on which its users sign in. */
export const MODRINTH_API = 'https://api.modrinth.com'
export const MODRINTH_SITE = 'https://modrinth.com'

/** As what the launcher is registered at Modrinth. Without both, nobody can sign in there. */
export const MODRINTH_CLIENT_ID = process.env.MODRINTH_CLIENT_ID ?? ''
export const MODRINTH_CLIENT_SECRET = process.env.MODRINTH_CLIENT_SECRET ?? ''

/**
 * As what the launcher is registered at Microsoft. Without it, nobody can sign in with a Microsoft account. To get an id,
 * register an application for personal accounts in Microsoft's Entra admin center, allow public client flows, add the
 * redirect address `http://localhost/auth/code` for desktop programs, and ask the game's makers to approve the id.
 */
export const MICROSOFT_CLIENT_ID = process.env.MICROSOFT_CLIENT_ID ?? ''

/** The same at authentication servers with an OpenID sign-in, as "host=id", separated by commas. */
export const OPENID_CLIENT_IDS = process.env.OPENID_CLIENT_IDS ?? ''

/** Where Microsoft accounts sign in, and the services that lead from there to the game: Xbox, and the game's own. */
export const MICROSOFT_LOGIN = 'https://login.microsoftonline.com'
export const XBOX_USERS = 'https://user.auth.xboxlive.com'
export const XBOX_TOKENS = 'https://xsts.auth.xboxlive.com'
export const XBOX_PROFILES = 'https://profile.xboxlive.com'
export const GAME_ACCOUNTS = 'https://api.minecraftservices.com'
export const GAME_SESSIONS = 'https://sessionserver.mojang.com'
export const EARLIER_GAME_ACCOUNTS = 'https://api.mojang.com'

/**
 * Where the maker keeps databases that the launcher only reads, and mirrors of it within China. None: nobody is asked, and
 * a file that lies in its place serves.
 */
export const FILE_STORAGE = ''
export const FILE_STORAGE_MIRRORS: string[] = []

/** The Java agent by which the game asks other authentication servers than the official one. */
export const AUTHLIB_INJECTOR = 'https://authlib-injector.yushi.moe'

/** An authentication server that the oldest account files name by its host alone. */
export const LITTLESKIN_ACCOUNTS = 'https://littleskin.cn/api/yggdrasil'

/** Where Ely.by has its builds of the game's library for accounts. */
export const ELYBY_SITE = 'https://ely.by'

/** Where the maker keeps a newer list of these builds. None: nobody is asked, and the built-in list holds. */
export const ELYBY_BUILDS = ''

/** Asked once for each start which of them answers first: this tells whether mirrors in China are the nearer ones. */
export const SITE_INSIDE_REGION = 'https://www.baidu.com'
export const SITES_OUTSIDE_REGION = ['https://github.com', 'https://www.google.com']

/**
 * Where the maker switches features on and off; the second address is asked when the first does not answer.
 * None: nobody is asked, and the built-in switches hold.
 */
export const FLIGHT_SERVICES: string[] = []

/**
 * Where the maker offers new versions of the launcher: an address that ends in "/updates/auto", below which `npm run pack`
 * says what to put. Empty: nobody is asked.
 */
export const UPDATE_BASE_URL = process.env.UPDATE_BASE_URL ?? ''

/** The page from which people install a new version by hand, and the file by which the Windows App Installer does it. */
export const DOWNLOAD_PAGE = process.env.DOWNLOAD_PAGE ?? ''
export const APP_INSTALLER_FILE = process.env.APP_INSTALLER_FILE ?? ''

/**
 * The two accounts at Application Insights to which the launcher reports how it is used, and which mods are: connection
 * strings, of which "InstrumentationKey" and "IngestionEndpoint" are read. Empty: nothing is reported.
 */
export const APP_INSIGHT_KEY = process.env.APP_INSIGHT_KEY ?? ''
export const RESOURCE_TELEMETRY_CLIENT_STRING = process.env.RESOURCE_TELEMETRY_CLIENT_STRING ?? ''

/** The launcher's application at Discord, by which players can show what they do. Empty: nobody is told. */
export const DISCORD_APPLICATION_ID = process.env.DISCORD_APPLICATION_ID ?? ''

/** Takes what users write to the maker. Without it, they are offered no form for that. */
export const FEEDBACK_API = process.env.FEEDBACK_API ?? ''

/**
 * Answers with translations of what authors write about their mods and packs: `/v1/translation?type=modrinth&id=…` below it,
 * in the language that the request accepts, as the market has the text. Empty: their own words are shown.
 */
export const TRANSLATION_API = process.env.TRANSLATION_API ?? ''

/** Where users meet. A place without an address is not shown. */
export const COMMUNITIES = {
  discord: process.env.COMMUNITY_DISCORD ?? '',
  telegram: process.env.COMMUNITY_TELEGRAM ?? '',
  reddit: process.env.COMMUNITY_REDDIT ?? '',
}

/** Tell players their address as others see it, by the STUN protocol, so that two of them can connect. */
export const STUN_SERVERS = ['stun.l.google.com:19302', 'stun.cloudflare.com:3478', 'stun.miwifi.com:3478']

/**
 * Lets players meet in groups: a WebSocket address below which everybody who opens the same path gets each text message of
 * the others. Empty: players connect by two texts that they send each other.
 */
export const PEER_GROUP_SERVICE = process.env.PEER_GROUP_SERVICE ?? ''

/**
 * Carry connections that find no other way: servers of the TURN protocol, separated by commas, as
 * "turn://name:password@example.com:3478?region=fr". They have to answer STUN, too, by which the nearest is found.
 * Empty: there are none.
 */
export const PEER_RELAYS = process.env.PEER_RELAYS ?? ''
