import type { UserProfile } from '../accounts/UserProfile.ts'
import type { GameResolution, GameServerAddress } from '../instances/Instance.ts'

export type LaunchSide = 'client' | 'server'

/** The authlib-injector library, which lets the game use an authentication server other than the official one. */
export interface YggdrasilAgent {
  jar: string
  /** Authority of the player's account: the URL of its authentication server, or the constant for offline accounts. */
  server: string
}

export interface LaunchRequest {
  /** Id of the launch in the events about its steps. */
  operationId?: string
  /** Id of the installed game version to launch. */
  version: string
  /** Path of the instance folder. */
  gameDirectory: string
  user?: UserProfile
  /** Path of the Java executable that runs the game. */
  java?: string
  hideLauncher?: boolean
  env?: Record<string, string>
  showLog?: boolean
  /** Minimum memory of the game, in megabytes. */
  minMemory?: number
  /** Maximum memory of the game, in megabytes. */
  maxMemory?: number
  skipAssetsCheck?: boolean
  vmOptions?: string[]
  mcOptions?: string[]
  yggdrasilAgent?: YggdrasilAgent
  disableElyByAuthlib?: boolean
  preExecuteCommand?: string
  prependCommand?: string
  side?: LaunchSide
  resolution?: GameResolution
  server?: GameServerAddress
  /** Whether to start a server without its window. */
  nogui?: boolean
  launcherName?: string
  launcherBrand?: string
}
