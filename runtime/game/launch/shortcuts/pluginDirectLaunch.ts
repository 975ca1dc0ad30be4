import type { LauncherApp } from '../../../core/LauncherApp.ts'
import { getSerializedError } from '../../../core/errors/getSerializedError.ts'
import type { Logger } from '../../../core/logs/Logger.ts'
import { LaunchService } from '../LaunchService.ts'
import { directLaunch } from './directLaunch.ts'

/** Starts a game for `launch <userId> <instancePath>` on the command line, also of a second launcher. Shortcuts use it. */
export function pluginDirectLaunch(app: LauncherApp) {
  const logger = app.getLogger('DirectLaunch')
  const starting = new Set<string>()
  async function handle(args: string[]) {
    const request = getLaunchArguments(args).join('\n')
    if (starting.has(request)) return
    starting.add(request)
    await handleDirectLaunch(app, logger, args).finally(() => starting.delete(request))
  }

  // The main window is not opened, as it would be in the way of the game's window.
  if (getLaunchArguments(process.argv).length > 0) app.deferredWindowOpen = true
  void app.waitEngineReady().then(async () => {
    await handle(process.argv)
    if (app.deferredWindowOpen) app.controller.requireFocus()
  })
  app.on('second-instance', handle)
}

/**
 * Finds the request to start a game in the launcher's arguments.
 * @returns the user id and the path of the instance, or an empty list if there is none
 */
export function getLaunchArguments(args: string[]): string[] {
  // The first argument is the program itself, which may have the name "launch".
  const position = args.indexOf('launch', 1)
  const values = args.slice(position + 1, position + 3)
  // Shortcuts that were created before the first sign-in may have an empty user id.
  return position > 0 && values[1] ? values : []
}

async function handleDirectLaunch(app: LauncherApp, logger: Logger, args: string[]) {
  const [userId, instancePath] = getLaunchArguments(args)
  if (!instancePath) return
  logger.log(`Direct launch with userId: ${userId}, instancePath: ${instancePath}`)
  try {
    await directLaunch(app, userId, instancePath)
  } catch (error) {
    logger.error(error as Error)
    const { reportShortcutFailure } = await app.registry.get(LaunchService)
    reportShortcutFailure({ instancePath, error: await getSerializedError(error) })
    app.controller.requireFocus()
  }
}
