import { access, constants } from 'node:fs/promises'
import { totalmem } from 'node:os'
import { dirname, join } from 'node:path'
import { getFullLocale } from '#host/system/getFullLocale'
import { AUTHORITY_DEV } from '#shared/accounts/authorities'
import { repairArguments } from '#shared/launch/argumentWords'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { kYggdrasilSeriveRegistry } from '../../accounts/keys.ts'
import { offline } from '../../accounts/offline.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { getPlatform } from '../versions/platform.ts'
import { getPathForJava, splitCommandLine } from './commandLine.ts'
import type { LaunchOption, ServerLaunchOption } from './LaunchOption.ts'
import { getSafeLog } from './safeLog.ts'

export async function createLaunchOption(
  app: LauncherApp,
  gameDataPath: string,
  request: LaunchRequest,
  version: ResolvedVersion,
  accessToken?: string,
): Promise<LaunchOption> {
  const { user, gameDirectory, server, vmOptions, mcOptions } = request
  const launcherName = `Ostrel (${app.version})`
  const yggdrasilAgent = await getAgent(app, request)
  const extraJVMArgs = vmOptions && repairArguments(vmOptions).filter(Boolean)
  if (yggdrasilAgent) extraJVMArgs?.push('-Dauthlibinjector.debug')
  return {
    gameProfile: user?.profiles[user.selectedProfile] ?? offline('Steve').selectedProfile,
    accessToken,
    properties: {},
    gamePath: gameDirectory,
    resourcePath: gameDataPath,
    javaPath: await preferWindowless(request.java!),
    ...getMemory(request),
    log: getSafeLog(version.minecraftVersion),
    version,
    extraExecOption: { detached: true, cwd: gameDirectory, env: getEnvironment(request) },
    extraJVMArgs,
    extraMCArgs: mcOptions && repairArguments(mcOptions).filter(Boolean),
    launcherBrand: request.launcherBrand || launcherName,
    launcherName: request.launcherName || launcherName,
    prependCommand: splitCommandLine(request.prependCommand ?? ''),
    yggdrasilAgent,
    resolution: request.resolution,
    useHashAssetsIndex: true,
    platform: { arch: app.platform.arch, name: app.platform.os, version: app.platform.osRelease },
    demo: !user?.id && !user?.selectedProfile && !user?.username,
    prechecks: [],
    ...(server && {
      server: { ip: server.host, port: server.port },
      quickPlayMultiplayer: server.port ? `${server.host}:${server.port}` : server.host,
    }),
  }
}

/**
 * Options for starting a server. Its folder is below the instance's. The user's game arguments are left out, as a server exits on
 * unknown ones.
 * @param root folder with the libraries. Empty for a server that has them in its own folder
 */
export async function createServerLaunchOption(root: string, request: LaunchRequest, version: ResolvedServerVersion): Promise<ServerLaunchOption> {
  const cwd = join(request.gameDirectory, 'server')
  const folder = new MinecraftFolder(getPathForJava(root, cwd, getPlatform()))
  // Arguments expect the folder `libraries` in the server's folder, and get its real path.
  const locate = (word: string) => word.replace(/(?<=^|[:;=])libraries(?=\/|$)/g, () => folder.libraries)
  const libraries = version.libraries.filter((library) => !library.isNative)
  return {
    javaPath: await preferWindowless(request.java!),
    ...getMemory(request),
    log: getSafeLog(version.minecraftVersion),
    extraJVMArgs: [...version.arguments.jvm.map(locate), ...repairArguments(request.vmOptions ?? [])],
    extraMCArgs: version.arguments.game,
    classPath: [...libraries.map(({ download }) => folder.getLibraryByPath(download.path)), folder.getVersionJar(version.minecraftVersion, 'server')],
    serverExectuableJarPath: version.jar && folder.getLibraryByPath(version.jar),
    mainClass: version.mainClass,
    nogui: request.nogui,
    prependCommand: splitCommandLine(request.prependCommand ?? ''),
    version,
    extraExecOption: { detached: true, cwd, env: getEnvironment(request) },
  }
}

/** Matches JVM arguments that set the initial or maximum memory. */
const AMOUNT = /(?<!\S)-(Xm[sx]|XX:(Initial|Max)HeapSize=)\S*/g

/**
 * Many users have _JAVA_OPTIONS with little memory, which override the command line. JAVA_TOOL_OPTIONS do not, so the options go
 * there. Their memory sizes are removed if the game has its own, as Java does not start with contradicting ones.
 */
function getEnvironment({ env, minMemory, maxMemory, vmOptions = [] }: LaunchRequest): NodeJS.ProcessEnv {
  const { _JAVA_OPTIONS, JAVA_TOOL_OPTIONS, ...variables } = process.env
  const options = [JAVA_TOOL_OPTIONS, _JAVA_OPTIONS].filter(Boolean).join(' ')
  const hasAmount = !!(minMemory || maxMemory) || vmOptions.some((word) => word.search(AMOUNT) === 0)
  if (options) variables.JAVA_TOOL_OPTIONS = hasAmount ? options.replace(AMOUNT, '').trim() : options
  return { ...variables, ...getFullLocale(), ...env }
}

/** Limits the initial memory to that of the machine, as Java refuses to start with more. */
function getMemory({ minMemory, maxMemory }: LaunchRequest) {
  return { minMemory: minMemory && Math.min(minMemory, Math.floor(totalmem() / 1024 ** 2)), maxMemory }
}

/** Returns the variant of a Java that opens no console window, if there is one. */
async function preferWindowless(java: string): Promise<string> {
  const windowless = join(dirname(java), process.platform === 'win32' ? 'javaw.exe' : 'javaw')
  return access(windowless, constants.X_OK).then(
    () => windowless,
    () => java,
  )
}

async function getAgent(app: LauncherApp, { yggdrasilAgent, user }: LaunchRequest): Promise<LaunchOption['yggdrasilAgent']> {
  if (!yggdrasilAgent) return undefined
  const server = yggdrasilAgent.server === AUTHORITY_DEV ? await getLocalServer(app) : yggdrasilAgent.server
  // With the authentication server's description, authlib-injector need not download it, and the game starts faster.
  const servers = await app.registry.getIfPresent(kYggdrasilSeriveRegistry)
  const description = servers?.getYggdrasilServices().find(({ url }) => url === user?.authority)?.authlibInjector
  // If the description lacked the server's key, authlib-injector would end the game. Without a description, it downloads one.
  const prefetched = description?.signaturePublickey ? Buffer.from(JSON.stringify(description)).toString('base64') : undefined
  return { jar: yggdrasilAgent.jar, server, prefetched }
}

/** URL of the launcher's own authentication server, which offline accounts use. */
async function getLocalServer(app: LauncherApp): Promise<string> {
  try {
    return `http://localhost:${await app.serverPort}/yggdrasil`
  } catch (cause) {
    const state = `The OfflineYggdrasilServer does not initialized? Listening: ${app.server.listening}`
    throw new Error(`Unexpected state. ${state}`, { cause })
  }
}
