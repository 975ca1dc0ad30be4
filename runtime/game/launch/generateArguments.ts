/*
 * Builds the command line of the game from the launch options and the parsed version.
 * `generateArguments` appends to one list in a fixed order: the program, options for Java, the
 * main class, then arguments for the game. The version's own arguments contain placeholders, which
 * are filled from two tables, one for Java and one for the game. Two views of the same folder run
 * through the code: `folder` is for files that the launcher reads itself, and `folderForJava` is
 * for paths that are written into the command line. Mixing them up breaks launches on Windows,
 * where the second may be relative to the game folder.
 */
import { readFile } from 'node:fs/promises'
import { basename, delimiter, join, resolve } from 'node:path'
import type { ResolvedVersion } from '#shared/versions/ResolvedVersion'
import { newToken } from '../../accounts/offline.ts'
import { getAssetIndex } from '../versions/getAssetIndex.ts'
import { getGameJar } from '../versions/getGameJar.ts'
import { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import { getPlatform } from '../versions/platform.ts'
import { Version } from '../versions/Version.ts'
import { format, getPathForJava, memoryArguments, normalizeArguments, unshiftPrependCommand } from './commandLine.ts'
import type { LaunchOption } from './LaunchOption.ts'
import { getLogArgument, isAsSafe } from './safeLog.ts'

/** Default arguments for Java, which keep the pauses of its garbage collector short. */
const DEFAULT_EXTRA_JVM_ARGS: readonly string[] = Object.freeze([
  '-Xmx2G',
  '-XX:+UnlockExperimentalVMOptions',
  '-XX:+UseG1GC',
  '-XX:G1NewSizePercent=20',
  '-XX:G1ReservePercent=20',
  '-XX:MaxGCPauseMillis=50',
  '-XX:G1HeapRegionSize=32M',
])

/** Creates the command line of the game: the program and its arguments. */
export async function generateArguments(options: LaunchOption): Promise<string[]> {
  if (!options.version) throw new TypeError('Version cannot be null!')
  const { extraJVMArgs } = options
  // Only arrays are checked. Any other value is ignored further down, where the default arguments
  // take its place.
  if (Array.isArray(extraJVMArgs) && extraJVMArgs.some((word) => typeof word !== 'string')) {
    throw new TypeError('Require extraJVMArgs be all string!')
  }

  // Made absolute first, as the paths for Java are worked out from it.
  const gamePath = resolve(options.gamePath)
  const folder = new MinecraftFolder(options.resourcePath || gamePath)
  const version = typeof options.version === 'string' ? await Version.parse(folder, options.version) : options.version
  const { platform = getPlatform(), features = {}, yggdrasilAgent, server, resolution } = options
  // On Windows, the result can be relative to the game folder, so it holds only for a process that
  // runs there. The launcher itself must not open such a path.
  const getPath = (path: string) => getPathForJava(path, gamePath, platform)
  const folderForJava = new MinecraftFolder(getPath(folder.root))
  // Serves the tables of placeholders only. An empty or missing `nativeRoot` is passed on as it
  // is, so that the table can still choose the version's own folder.
  const optionsForJava: LaunchOption = {
    ...options,
    gamePath: getPath(gamePath),
    nativeRoot: options.nativeRoot && getPath(options.nativeRoot),
    extraClassPaths: options.extraClassPaths?.map(getPath),
  }
  // Hands over just the names of the features, so a feature set to `false` also satisfies a rule
  // that asks for it.
  const select = (kind: 'jvm' | 'game') => normalizeArguments(version.arguments[kind], platform, Object.keys(features))

  const command = [options.javaPath]
  // Java knows the dock options on macOS only.
  if (platform.name === 'osx') {
    const icon = options.gameIcon || (await findDockIcon(folder, version))
    command.push(`-Xdock:name=${options.gameName || 'Minecraft'}`, ...(icon ? [`-Xdock:icon=${icon}`] : []))
  }
  command.push(...memoryArguments(options))
  if (options.ignoreInvalidMinecraftCertificates) command.push('-Dfml.ignoreInvalidMinecraftCertificates=true')
  if (options.ignorePatchDiscrepancies) command.push('-Dfml.ignorePatchDiscrepancies=true')
  if (yggdrasilAgent) {
    // Java passes everything after the first equals sign to the agent as its argument.
    command.push(`-javaagent:${getPath(yggdrasilAgent.jar)}=${yggdrasilAgent.server}`, '-Dauthlibinjector.side=client')
    if (yggdrasilAgent.prefetched) command.push(`-Dauthlibinjector.yggdrasil.prefetched=${yggdrasilAgent.prefetched}`)
  }

  const jvmTable = getJvmTable(optionsForJava, folderForJava, version)
  const jvmArguments = [...select('jvm'), ...(await getLoggingArguments(folder, folderForJava, version, options))]
  // Each word is filled in by itself, so a path with spaces remains a single argument.
  command.push(...jvmArguments.map((word) => format(word, jvmTable)))
  // Has to follow the version's own arguments, because a version that sets this property keeps its
  // value.
  if (!command.some((word) => word.startsWith('-DlibraryDirectory'))) command.push(`-DlibraryDirectory=${folderForJava.libraries}`)
  // These come after the version's arguments, as Java generally lets the last of several equal
  // options win. An empty array is respected and means no extra arguments at all.
  command.push(...(Array.isArray(extraJVMArgs) ? extraJVMArgs : getDefaultJvmArguments(options)))

  command.push(version.mainClass)

  const gameTable = getGameTable(optionsForJava, folderForJava, version)
  command.push(...select('game').map((word) => format(word, gameTable)))
  command.push(...(options.extraMCArgs ?? []))
  if (options.quickPlayMultiplayer) command.push('--quickPlayMultiplayer', options.quickPlayMultiplayer)
  if (server) command.push('--server', server.ip, ...(server.port ? ['--port', String(server.port)] : []))
  // Searches the whole command, so a width from the version or from the extra arguments rules out
  // the height and the full screen as well.
  if (resolution && !command.includes('--width')) {
    if (resolution.fullscreen) {
      command.push('--fullscreen')
    } else {
      if (resolution.height) command.push('--height', String(resolution.height))
      if (resolution.width) command.push('--width', String(resolution.width))
    }
  }
  if (options.demo) command.push('--demo')

  // Comes last, so that the words of the wrapping command play no part in the checks above.
  unshiftPrependCommand(command, options.prependCommand)
  return command
}

/**
 * Expects options and folder whose paths are already converted for Java. The values of features
 * are spread in last and therefore win over built-in names.
 */
function getJvmTable(options: LaunchOption, folder: MinecraftFolder, version: ResolvedVersion) {
  const jar = getGameJar(folder, version)
  // Java loads a class from the first entry that contains it, so libraries take precedence over
  // the game's jar, and both over the extra paths. Native libraries are left out, as they are
  // reached through `natives_directory`.
  const classPath = [
    ...version.libraries.filter((library) => !library.isNative).map(({ download }) => folder.getLibraryByPath(download.path)),
    jar,
    ...(options.extraClassPaths ?? []),
  ]
  return {
    natives_directory: options.nativeRoot || folder.getNativesRoot(version.id),
    launcher_name: options.launcherName || 'Launcher',
    launcher_version: options.launcherBrand || '0.0.1',
    game_directory: options.gamePath,
    classpath: classPath.join(delimiter),
    library_directory: folder.libraries,
    classpath_separator: delimiter,
    // Forge finds the game's jar by this name.
    version_name: basename(jar, '.jar'),
    ...getFeatureValues(options),
  }
}

function getGameTable(options: LaunchOption, folder: MinecraftFolder, version: ResolvedVersion) {
  const { gamePath, gameProfile, resolution } = options
  // Determined once, because two names in the table, `auth_session` and `auth_access_token`, must
  // carry the same token.
  const accessToken = options.accessToken || newToken()
  return {
    version_name: options.versionName || version.id,
    version_type: options.versionType || version.type,
    assets_root: folder.assets,
    game_assets: join(folder.assets, 'virtual', version.assets),
    assets_index_name: (options.useHashAssetsIndex && version.assetIndex?.sha1) || version.assets,
    auth_session: accessToken,
    game_directory: gamePath,
    auth_player_name: gameProfile?.name ?? 'Steve',
    auth_uuid: gameProfile?.id ?? newToken(),
    auth_access_token: accessToken,
    user_properties: JSON.stringify(options.properties ?? {}),
    user_type: options.userType || 'msa',
    resolution_width: resolution ? resolution.width : -1,
    resolution_height: resolution ? resolution.height : -1,
    ...getFeatureValues(options),
  }
}

/**
 * Merges the values that features bring along: `{ quick: { quickPath: 'saves/one' } }` gives `{
 * quickPath: 'saves/one' }`. Features that are merely switched on add nothing, and of equal names
 * the last one wins.
 */
function getFeatureValues({ features = {} }: LaunchOption): object {
  return Object.assign({}, ...Object.values(features).filter((value) => typeof value === 'object'))
}

function getDefaultJvmArguments({ minMemory = 0, maxMemory }: LaunchOption): string[] {
  // Java refuses to start if its maximum memory is less than the initial one.
  const isLimitFree = !maxMemory && minMemory <= 2048
  return DEFAULT_EXTRA_JVM_ARGS.filter((word) => isLimitFree || !word.startsWith('-Xmx'))
}

/**
 * Returns at most one argument. The version's own configuration comes first, and the launcher's
 * `log` steps in if that one is missing, unreadable or turned down by `isAsSafe`. Without `log`,
 * being readable is enough.
 */
async function getLoggingArguments(folder: MinecraftFolder, folderForJava: MinecraftFolder, { logging }: ResolvedVersion, { log }: LaunchOption) {
  const { argument, file } = logging?.client ?? {}
  if (argument && file) {
    const configuration = await readFile(folder.getLogConfig(file.id), 'utf-8').catch(() => undefined)
    const isUsed = configuration !== undefined && (!log || isAsSafe(configuration, log))
    // The path is returned from a function because a plain replacement string would give sequences
    // such as `$&` in it a special meaning.
    if (isUsed) return [argument.replace('${path}', () => folderForJava.getLogConfig(file.id))]
  }
  return log ? [getLogArgument(log)] : []
}

/** Returns the path of the game's icon, which is an asset. Its name differs between versions. */
async function findDockIcon(folder: MinecraftFolder, version: ResolvedVersion): Promise<string | undefined> {
  try {
    const { objects } = JSON.parse(await readFile(getAssetIndex(folder, version), 'utf-8'))
    const icon = objects['icons/minecraft.icns'] ?? objects['minecraft/icons/minecraft.icns']
    return icon && folder.getAsset(icon.hash)
  } catch {
    // The icon is mere decoration, so a missing or broken index must not stop the launch.
    return undefined
  }
}
