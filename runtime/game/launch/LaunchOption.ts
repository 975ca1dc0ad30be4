import type { ChildProcess, SpawnOptions } from 'node:child_process'
import type { GameResolution } from '#shared/instances/Instance'
import type { YggdrasilAgent } from '#shared/launch/LaunchRequest'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { MinecraftFolder } from '../versions/MinecraftFolder.ts'
import type { Platform } from '../versions/platform.ts'
import type { LogConfiguration } from './safeLog.ts'

/** Something that has to hold before the game starts. It fails when it does not. */
export type Precheck = (folder: MinecraftFolder, version: ResolvedVersion, options: LaunchOption) => Promise<void>

type Spawn = (program: string, args: string[], options: SpawnOptions) => ChildProcess

interface ProcessOption {
  javaPath: string
  /** In MiB. */
  minMemory?: number
  /** In MiB. */
  maxMemory?: number
  /** How the log is written, unless the version itself brings a configuration that is as safe. */
  log?: LogConfiguration
  /** Words to put in front of the command line; the first one is then the program that starts. */
  prependCommand?: string[]
  /** How to start the process, over the usual options. */
  extraExecOption?: SpawnOptions
  /** Starts the process in place of the system. */
  spawn?: Spawn
}

/** Everything that decides about the command line of the game. */
export interface LaunchOption extends ProcessOption {
  /** The instance folder, in which the game runs. */
  gamePath: string
  /** The game data folder; the instance folder when left out. */
  resourcePath?: string
  version: ResolvedVersion | string
  /** The player; "Steve" with a random id when left out. */
  gameProfile?: { id?: string; name?: string }
  accessToken?: string
  properties?: object
  userType?: string
  /** The features that are on, whatever their value. Values that are records fill placeholders. */
  features?: Record<string, unknown>
  launcherName?: string
  launcherBrand?: string
  nativeRoot?: string
  /** The name and the icon in the dock of macOS. */
  gameName?: string
  gameIcon?: string
  ignoreInvalidMinecraftCertificates?: boolean
  ignorePatchDiscrepancies?: boolean
  /** `prefetched` is the authentication server's description of itself, in Base64. */
  yggdrasilAgent?: YggdrasilAgent & { prefetched?: string }
  extraClassPaths?: string[]
  /** Without a list, Java gets `DEFAULT_EXTRA_JVM_ARGS`. */
  extraJVMArgs?: string[]
  extraMCArgs?: string[]
  versionName?: string
  versionType?: string
  /** Whether the game finds its asset index by digest, not by name. */
  useHashAssetsIndex?: boolean
  resolution?: GameResolution
  /** A host, perhaps with a colon and a port. */
  quickPlayMultiplayer?: string
  server?: { ip: string; port?: number }
  demo?: boolean
  platform?: Platform
  prechecks?: readonly Precheck[]
}

/** Everything that decides about the command line of a dedicated server. */
export interface ServerLaunchOption extends ProcessOption {
  extraJVMArgs?: string[]
  classPath?: string[]
  serverExectuableJarPath?: string
  /** Used when there is no executable jar. */
  mainClass?: string
  extraMCArgs?: string[]
  /** Start without a window. */
  nogui?: boolean
  version?: ResolvedServerVersion
}
