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

/** Middlewares can change version and options, as the command line is created afterwards. */
export type LaunchPayload = (ClientTarget & { options: LaunchOption }) | (ServerTarget & { options: ServerLaunchOption })

/** Work before and after each launch. If a middleware throws, the error is logged and the launch continues. */
export interface LaunchMiddleware {
  /** Name of the middleware, and of the launch step that pages show. */
  name: string
  /**
   * Called before the game or server starts.
   * @param context object for this launch that all middlewares share
   */
  onBeforeLaunch(request: LaunchRequest, payload: LaunchPayload, context: Record<string, unknown>): Promise<void> | void
  /** Called instead of `onAfterLaunch` if the game or server could not be started. */
  onLaunchFailure?(payload: LaunchPayload, context: Record<string, unknown>): Promise<void> | void
  onAfterLaunch?(exit: ProcessExit, payload: LaunchPayload, context: Record<string, unknown>): Promise<void> | void
}
