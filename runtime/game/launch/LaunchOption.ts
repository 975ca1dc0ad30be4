import type { ChildProcess, SpawnOptions } from 'node:child_process'
import type { GameResolution } from '#shared/instances/Instance'
import type { YggdrasilAgent } from '#shared/launch/LaunchRequest'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import type { Platform } from '../versions/platform.ts'
import type { LogConfiguration } from './safeLog.ts'

/** A check before the game starts. Throws if it fails. */
export type Precheck = (folder: MinecraftFolder, version: ResolvedVersion, options: LaunchOption) => Promise<void>

type Spawn = (program: string, args: string[], options: SpawnOptions) => ChildProcess

interface ProcessOption {
  javaPath: string
  /** Initial memory of Java, in MiB. */
  minMemory?: number
  /** Maximum memory of Java, in MiB. */
  maxMemory?: number
  /** Log configuration that protects from Log4Shell. Not used if the version has its own that is as safe. */
  log?: LogConfiguration
  /** Words in front of the command line. The first of them is then the program that starts. */
  prependCommand?: string[]
  /** Options for starting the process, which override the launcher's. */
  extraExecOption?: SpawnOptions
  /** Function that starts the process. Default: Node's `spawn`. */
  spawn?: Spawn
}

export interface LaunchOption extends ProcessOption {
  /** Path of the instance, in which the game runs. */
  gamePath: string
  /** Path of the game data folder. Default: the instance's folder. */
  resourcePath?: string
  version: ResolvedVersion | string
  /** Game profile of the player. Default: "Steve" with a random id. */
  gameProfile?: { id?: string; name?: string }
  accessToken?: string
  properties?: object
  userType?: string
  /**
   * Features of this launch, by name. Rules in version files depend on them. The fields of an object fill placeholders in
   * arguments.
   */
  features?: Record<string, unknown>
  launcherName?: string
  launcherBrand?: string
  nativeRoot?: string
  /** Name and icon of the game in the dock of macOS. */
  gameName?: string
  gameIcon?: string
  ignoreInvalidMinecraftCertificates?: boolean
  ignorePatchDiscrepancies?: boolean
  /** Agent for another authentication server. `prefetched` is that server's description of itself, in Base64. */
  yggdrasilAgent?: YggdrasilAgent & { prefetched?: string }
  extraClassPaths?: string[]
  /** Additional JVM arguments. Default: `DEFAULT_EXTRA_JVM_ARGS`. */
  extraJVMArgs?: string[]
  extraMCArgs?: string[]
  versionName?: string
  versionType?: string
  /** Whether the asset index is stored under its digest instead of its id. */
  useHashAssetsIndex?: boolean
  resolution?: GameResolution
  /** Server that the game joins when it starts, with an optional port, such as "example.com:25565". */
  quickPlayMultiplayer?: string
  server?: { ip: string; port?: number }
  demo?: boolean
  platform?: Platform
  prechecks?: readonly Precheck[]
}

export interface ServerLaunchOption extends ProcessOption {
  extraJVMArgs?: string[]
  classPath?: string[]
  serverExectuableJarPath?: string
  /** Main class of the server, if it has no executable jar. */
  mainClass?: string
  extraMCArgs?: string[]
  /** Whether to start the server without a window. */
  nogui?: boolean
  version?: ResolvedServerVersion
}
