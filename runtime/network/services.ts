// URLs that only the main process requests. Those that pages request, too, are in shared/network.

/** Maven repository with the game's libraries. */
export const GAME_LIBRARIES = 'https://libraries.minecraft.net/'

export const MAVEN_CENTRAL = 'https://repo1.maven.org/maven2/'

/** Sounds, languages and pictures of the game, named by their digests. */
export const GAME_ASSETS = 'https://resources.download.minecraft.net'

/** List of the Java builds that the game's makers offer for each system. */
export const JAVA_RUNTIMES = 'https://piston-meta.mojang.com/v1/products/java-runtime/2ec0cc96c44e5a76b9c8b7c39df7210883d12871/all.json'

/** Java builds for systems that the game's makers leave out. */
export const ZULU_BUILDS = 'https://cdn.azul.com/zulu/bin/'

/** URL of a newer list of the Java builds from Zulu. Empty: the built-in list is used. */
export const ZULU_CATALOGUE = ''

/** Maven repository with Forge and the libraries that only Forge uses. */
export const FORGE_MAVEN = 'https://maven.minecraftforge.net/'

/** Maven repositories with the mod loader LiteLoader. */
export const LITELOADER_RELEASES = 'https://repo.mumfrey.com/content/repositories/liteloader/'
export const LITELOADER_SNAPSHOTS = 'https://dl.liteloader.com/versions/'

/** Mods and modpacks. CurseForge gives a key to each program that uses it, and refuses requests without one. */
export const CURSEFORGE_API = 'https://api.curseforge.com'
export const CURSEFORGE_API_KEY = process.env.CURSEFORGE_API_KEY ?? ''

/** Mods and modpacks, without a key. Users sign in on the site. */
export const MODRINTH_API = 'https://api.modrinth.com'
export const MODRINTH_SITE = 'https://modrinth.com'

/** Registration of the launcher at Modrinth. Without both values, users cannot sign in there. */
export const MODRINTH_CLIENT_ID = process.env.MODRINTH_CLIENT_ID ?? ''
export const MODRINTH_CLIENT_SECRET = process.env.MODRINTH_CLIENT_SECRET ?? ''

/**
 * Registration of the launcher at Microsoft. Without it, users cannot sign in with a Microsoft account. To get an id, register
 * an application for personal accounts in Microsoft's Entra admin center, allow public client flows, add the redirect address
 * `http://localhost/auth/code` for desktop programs, and ask the game's makers to approve the id.
 */
export const MICROSOFT_CLIENT_ID = process.env.MICROSOFT_CLIENT_ID ?? ''

/** Registrations at authentication servers with an OpenID sign-in, as "host=id", separated by commas. */
export const OPENID_CLIENT_IDS = process.env.OPENID_CLIENT_IDS ?? ''

/** Services for Microsoft accounts: the sign-in, Xbox, and the game's own. */
export const MICROSOFT_LOGIN = 'https://login.microsoftonline.com'
export const XBOX_USERS = 'https://user.auth.xboxlive.com'
export const XBOX_TOKENS = 'https://xsts.auth.xboxlive.com'
export const XBOX_PROFILES = 'https://profile.xboxlive.com'
export const GAME_ACCOUNTS = 'https://api.minecraftservices.com'
export const GAME_SESSIONS = 'https://sessionserver.mojang.com'
export const EARLIER_GAME_ACCOUNTS = 'https://api.mojang.com'

/**
 * Server with databases that the launcher only reads, such as translated names of mods, and its mirrors in China. Empty: only a
 * file that is already in place is used.
 */
export const FILE_STORAGE = ''
export const FILE_STORAGE_MIRRORS: string[] = []

/** Java agent that lets the game use other authentication servers than the official one. */
export const AUTHLIB_INJECTOR = 'https://authlib-injector.yushi.moe'

/** Authentication server LittleSkin. The oldest account files contain only its host. */
export const LITTLESKIN_ACCOUNTS = 'https://littleskin.cn/api/yggdrasil'

/** Offers builds of the game's account library that load skins from Ely.by. */
export const ELYBY_SITE = 'https://ely.by'

/** URL of a newer list of the builds from Ely.by. Empty: the built-in list is used. */
export const ELYBY_BUILDS = ''

/** Sites in and outside of China that are requested once per start. The first answer tells whether mirrors in China are nearer. */
export const SITE_INSIDE_REGION = 'https://www.baidu.com'
export const SITES_OUTSIDE_REGION = ['https://github.com', 'https://www.google.com']

/** URLs of the switches for features. The second is used if the first does not answer. Empty: the built-in switches apply. */
export const FLIGHT_SERVICES: string[] = []

/** URL of the update server, with "/auto" at the end. `npm run pack` creates its files. Empty: no updates. */
export const UPDATE_BASE_URL = process.env.UPDATE_BASE_URL ?? ''

/** URLs of the page from which users install a new version by hand, and of the file for the Windows App Installer. */
export const DOWNLOAD_PAGE = process.env.DOWNLOAD_PAGE ?? ''
export const APP_INSTALLER_FILE = process.env.APP_INSTALLER_FILE ?? ''

/**
 * Connection strings of two accounts at Application Insights, for reports on the use of the launcher and on installed mods.
 * "InstrumentationKey" and "IngestionEndpoint" are read. Empty: nothing is reported.
 */
export const APP_INSIGHT_KEY = process.env.APP_INSIGHT_KEY ?? ''
export const RESOURCE_TELEMETRY_CLIENT_STRING = process.env.RESOURCE_TELEMETRY_CLIENT_STRING ?? ''

/** The launcher's application at Discord, with which players can show what they do. Empty: nothing is sent. */
export const DISCORD_APPLICATION_ID = process.env.DISCORD_APPLICATION_ID ?? ''

/** Receives the users' feedback. Empty: there is no form for it. */
export const FEEDBACK_API = process.env.FEEDBACK_API ?? ''

/**
 * Translates descriptions of mods and modpacks: `/v1/translation?type=modrinth&id=…` returns the market's text in the language
 * that the request accepts. Empty: the original is shown.
 */
export const TRANSLATION_API = process.env.TRANSLATION_API ?? ''

/** Communities of users. Those without a URL are not shown. */
export const COMMUNITIES = {
  discord: process.env.COMMUNITY_DISCORD ?? '',
  telegram: process.env.COMMUNITY_TELEGRAM ?? '',
  reddit: process.env.COMMUNITY_REDDIT ?? '',
}

/** Servers that tell players their public address, so that two of them can connect. */
export const STUN_SERVERS = ['stun.l.google.com:19302', 'stun.cloudflare.com:3478', 'stun.miwifi.com:3478']

/**
 * WebSocket URL for groups of players. Everyone connected to the same path below it gets the text messages of the others.
 * Empty: two players connect by exchanging tokens.
 */
export const PEER_GROUP_SERVICE = process.env.PEER_GROUP_SERVICE ?? ''

/**
 * TURN servers for connections that fail otherwise, separated by commas, such as
 * "turn://name:password@example.com:3478?region=fr". They also have to support STUN, by which the nearest is found.
 */
export const PEER_RELAYS = process.env.PEER_RELAYS ?? ''
