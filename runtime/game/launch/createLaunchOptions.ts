import { access, constants } from 'node:fs/promises'
import { totalmem } from 'node:os'
import { dirname, join } from 'node:path'
import { getFullLocale } from '#host/system/getFullLocale'
import { AUTHORITY_DEV } from '#shared/accounts/authorities'
import { mendArguments } from '#shared/launch/argumentWords'
import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { kYggdrasilSeriveRegistry } from '../../accounts/keys.ts'
import { offline } from '../../accounts/offline.ts'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { getPlatform } from '../versions/platform.ts'
import { splitCommandLine, tellJava } from './commandLine.ts'
import type { LaunchOption, ServerLaunchOption } from './LaunchOption.ts'
import { getSafeLog } from './safeLog.ts'

/** How to start the game as the request wants it. */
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
  const extraJVMArgs = vmOptions && mendArguments(vmOptions).filter(Boolean)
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
    extraMCArgs: mcOptions && mendArguments(mcOptions).filter(Boolean),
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
 * How to start a dedicated server, which has its files below the instance folder. It gets no arguments of the player's: they
 * are made for the game, and a server refuses what it does not know.
 * @param root the folder with the libraries; empty for a server that has them in its own
 */
export async function createServerLaunchOption(root: string, request: LaunchRequest, version: ResolvedServerVersion): Promise<ServerLaunchOption> {
  const cwd = join(request.gameDirectory, 'server')
  const folder = new MinecraftFolder(tellJava(root, cwd, getPlatform()))
  // Mod loaders look for them where the server runs, and a disk without links has none there.
  const locate = (word: string) => word.replace(/(?<=^|[:;=])libraries(?=\/|$)/g, () => folder.libraries)
  const libraries = version.libraries.filter((library) => !library.isNative)
  return {
    javaPath: await preferWindowless(request.java!),
    ...getMemory(request),
    log: getSafeLog(version.minecraftVersion),
    extraJVMArgs: [...version.arguments.jvm.map(locate), ...mendArguments(request.vmOptions ?? [])],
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

/** How much memory Java gets, at least or at most, as it stands among other arguments. */
const AMOUNT = /(?<!\S)-(Xm[sx]|XX:(Initial|Max)HeapSize=)\S*/g

/**
 * Many players have "_JAVA_OPTIONS" with little memory from some guide. It stands over the command line, and so over what they
 * have set here. By the other name, the command line stands over it. Amounts of both may still contradict each other, and then
 * Java does not start: only those of the game count, if it has any.
 */
function getEnvironment({ env, minMemory, maxMemory, vmOptions = [] }: LaunchRequest): NodeJS.ProcessEnv {
  const { _JAVA_OPTIONS, JAVA_TOOL_OPTIONS, ...variables } = process.env
  const options = [JAVA_TOOL_OPTIONS, _JAVA_OPTIONS].filter(Boolean).join(' ')
  const hasAmount = !!(minMemory || maxMemory) || vmOptions.some((word) => word.search(AMOUNT) === 0)
  if (options) variables.JAVA_TOOL_OPTIONS = hasAmount ? options.replace(AMOUNT, '').trim() : options
  return { ...variables, ...getFullLocale(), ...env }
}

/** Java refuses to start with more memory than the machine has. */
function getMemory({ minMemory, maxMemory }: LaunchRequest) {
  return { minMemory: minMemory && Math.min(minMemory, Math.floor(totalmem() / 1024 ** 2)), maxMemory }
}

/** The Java beside the given one that opens no console window, if there is one. */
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
  // The game starts faster when it need not ask the server what it is.
  const servers = await app.registry.getIfPresent(kYggdrasilSeriveRegistry)
  const description = servers?.getYggdrasilServices().find(({ url }) => url === user?.authority)?.authlibInjector
  // Without the server's key, the agent would end the game. It asks for itself then.
  const prefetched = description?.signaturePublickey ? Buffer.from(JSON.stringify(description)).toString('base64') : undefined
  return { jar: yggdrasilAgent.jar, server, prefetched }
}

/** Players whom no server knows are vouched for by the launcher itself. */
async function getLocalServer(app: LauncherApp): Promise<string> {
  try {
    return `http://localhost:${await app.serverPort}/yggdrasil`
  } catch (cause) {
    const state = `The OfflineYggdrasilServer does not initialized? Listening: ${app.server.listening}`
    throw new Error(`Unexpected state. ${state}`, { cause })
  }
}
