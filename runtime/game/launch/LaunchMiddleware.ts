import type { LaunchRequest } from '#shared/launch/LaunchRequest'
import type { ResolvedServerVersion, ResolvedVersion } from '#shared/versions/ResolvedVersion'
import type { LaunchOption, ServerLaunchOption } from './LaunchOption.ts'
import type { ProcessExit } from './output/watchProcess.ts'

interface ClientTarget {
  side: 'client'
  version: ResolvedVersion
}

interface ServerTarget {
  side: 'server'
  version: ResolvedServerVersion
}

export type LaunchTarget = ClientTarget | ServerTarget

/** What is about to start. The command line is built after all hooks have run, from what they leave here. */
export type LaunchPayload = (ClientTarget & { options: LaunchOption }) | (ServerTarget & { options: ServerLaunchOption })

/** Prepares launches, and cleans up after them. Its failure is logged and stops nothing. */
export interface LaunchMiddleware {
  /** Also names the step that pages show. */
  name: string
  /** @param context a record for this launch, shared with the other hooks */
  onBeforeLaunch(request: LaunchRequest, payload: LaunchPayload, context: Record<string, unknown>): Promise<void> | void
  /** Comes in place of `onAfterLaunch` when the game or the server could not be started after all. */
  onLaunchFailure?(payload: LaunchPayload, context: Record<string, unknown>): Promise<void> | void
  onAfterLaunch?(exit: ProcessExit, payload: LaunchPayload, context: Record<string, unknown>): Promise<void> | void
}
