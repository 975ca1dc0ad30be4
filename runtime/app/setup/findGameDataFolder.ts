import type { PromiseSignal } from '#shared/util/promiseSignal'
import type { LauncherApp } from '../../core/LauncherApp.ts'
import { ENOENT_ERROR, isSystemError } from '../../files/presence.ts'
import type { LauncherAppController } from '../../windows/LauncherAppController.ts'
import { handleMigrateRoot } from './handleMigrateRoot.ts'
import { findProblem, waitForGames } from './missingGames.ts'
import { readRoot, writeRoot } from './rootFile.ts'

/**
 * Tells where the game data lies, after moving it when this start was asked to.
 * On a first start nobody has said so yet, and the setup page lets the user choose.
 * @param isFirstStart told before the user has chosen, since the main window waits for it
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
  // A start that is to launch a game keeps the window hidden, and then nobody would read what is missing.
  if (isMissing) app.deferredWindowOpen = false
  isFirstStart.resolve(false)
  return isMissing ? waitForGames(app, root) : folder
}

async function waitForChoice(app: LauncherApp): Promise<string> {
  const folder = await new Promise<string>((resolve) => {
    app.controller.handle('bootstrap', (_request, chosen: string) => resolve(chosen), true)
  })
  // Without the file this start still works; the next one asks again.
  await writeRoot(app, folder).catch(app.logger.error)
  return folder
}
