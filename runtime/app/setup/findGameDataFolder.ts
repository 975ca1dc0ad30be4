import type { PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { ENOENT_ERROR, isSystemError } from '../../files/presence.ts'
import type { LauncherAppController } from '../../windows/LauncherAppController.ts'
import { handleMigrateRoot } from './handleMigrateRoot.ts'
import { findProblem, waitForGames } from './missingGames.ts'
import { readRoot, writeRoot } from './rootFile.ts'

/**
 * Returns the game data folder, after moving it if the command line asks for that. At the first start, waits for the user's
 * choice.
 * @param isFirstStart resolved before the user has chosen, as the main window waits for it
 */
export async function findGameDataFolder(app: LauncherApp, controller: LauncherAppController, isFirstStart: PromiseSignal<boolean>): Promise<string> {
  let root: string
  try {
    root = await readRoot(app)
  } catch (error) {
    const isFirst = isSystemError(error, ENOENT_ERROR)
    const chosen = isFirst ? waitForChoice(app) : app.appDataPath
    isFirstStart.resolve(isFirst)
    return chosen
  }
  const folder = await handleMigrateRoot(root, app.logger, app, controller)
  const isMissing = folder === root && !!(await findProblem(app, root))
  // A start from a shortcut keeps the main window hidden, but the user has to see that the folder is missing.
  if (isMissing) app.deferredWindowOpen = false
  isFirstStart.resolve(false)
  return isMissing ? waitForGames(app, root) : folder
}

async function waitForChoice(app: LauncherApp): Promise<string> {
  const folder = await new Promise<string>((resolve) => {
    app.controller.handle('bootstrap', (_request, chosen: string) => resolve(chosen), true)
  })
  // If the path of the folder cannot be stored, this start still works, and the next one asks the user again.
  await writeRoot(app, folder).catch(app.logger.error)
  return folder
}
