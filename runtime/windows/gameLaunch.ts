import type { DesktopWindow } from '#host/DesktopHost'
import { hasFailed } from '#shared/launch/hasFailed'
import type { GameExit } from '#shared/services/LaunchService'
import { LaunchService } from '../game/launch/LaunchService.ts'
import { keepGameOutput } from './gameOutput.ts'
import type { LauncherAppController } from './LauncherAppController.ts'
import type { LaunchEvents } from './LaunchEvents.ts'

export async function gameLaunch(this: LauncherAppController) {
  const keepIfUnheard = answerForFailures(this)
  const launchService = await this.app.registry.get(LaunchService)
  launchService.on('minecraft-exit', keepIfUnheard)
  followGames(this, launchService)
}

/**
 * Lets a new main window ask for the failure of a game that ended while no page was listening.
 * @returns function to be called at every end of a game
 */
export function answerForFailures(controller: LauncherAppController) {
  const listening = new WeakSet<DesktopWindow>()
  let unheard: GameExit | undefined

  controller.handle('take-unheard-failure', ({ sender }) => {
    listening.add(sender)
    const failure = unheard
    unheard = undefined
    return failure
  })
  return (exit: GameExit) => {
    const { mainWin } = controller
    if (hasFailed(exit) && !(mainWin && listening.has(mainWin))) unheard = exit
  }
}

/** Hides the main window when a game shows its window, and shows it again when the game has ended. */
export function followGames(controller: LauncherAppController, launchService: LaunchEvents) {
  keepGameOutput(controller, launchService)

  const updateParking = async () => {
    controller.hasRunningGames = (await launchService.getProcesses()).length > 0
  }
  // Games that an earlier launcher has started may still be running.
  updateParking().catch(controller.logger.error)

  let hiding = Promise.resolve()
  launchService.on('minecraft-window-ready', ({ hideLauncher, side }) => {
    const { mainWin } = controller
    if (!mainWin || !(mainWin.isVisible() || mainWin.isMinimized())) return
    mainWin.send('minecraft-window-ready')
    // A server has no window of its own, and the user needs the launcher's window to stop it.
    if (hideLauncher && side !== 'server') hiding = mainWin.hide().catch(controller.logger.error)
  })

  launchService.on('minecraft-start', async ({ showLog }) => {
    await updateParking()
    if (!showLog || controller.getLoggerWindow()) return
    await controller.createMonitorWindow()
    // If a game fails at once, the main window shows the reason. The log must not cover it.
    controller.getLoggerWindow()?.once('focus', async () => {
      if ((await launchService.getProcesses()).length === 0) void controller.mainWin?.focus()
    })
  })

  launchService.on('minecraft-exit', async (exit) => {
    // A game can crash while the main window is still being hidden. Until that is done, the window counts as visible.
    await hiding
    if (controller.isMainWindowHidden) await controller.showMainWindow().catch(controller.logger.error)
    // `hasRunningGames` changes after the window has opened: without games and windows, the launcher would exit.
    await updateParking()
    controller.broadcast('minecraft-exit', exit)
    const isCleanExit = exit.code === 0 && !exit.crashReport
    if (isCleanExit && !controller.hasRunningGames) void controller.getLoggerWindow()?.close()
  })
}
