import type { UserProfile } from '../accounts/UserProfile.ts'
import type { GameResolution, GameServerAddress } from '../instances/Instance.ts'

export type LaunchSide = 'client' | 'server'

/** The library that lets the game ask another authentication server than the official one. */
export interface YggdrasilAgent {
  jar: string
  /** The authority of the player's account. */
  server: string
}

/** What a launch is asked for with. Absent means "not set". */
export interface LaunchRequest {
  /** Names the launch in the steps that are reported while it runs. */
  operationId?: string
  /** The installed version to start. */
  version: string
  /** The instance folder. */
  gameDirectory: string
  user?: UserProfile
  /** The Java executable. */
  java?: string
  hideLauncher?: boolean
  env?: Record<string, string>
  showLog?: boolean
  /** In megabytes. */
  minMemory?: number
  /** In megabytes. */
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
  /** Start a server without its window. */
  nogui?: boolean
  launcherName?: string
  launcherBrand?: string
}
