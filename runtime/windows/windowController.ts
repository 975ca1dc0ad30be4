/*
 * Connects pages with the window they are shown in. Changes of a window's state are sent to its
 * page as messages, and requests from a page act on their sender, so a page names no window and
 * cannot control another one. Clipboard and dialogs go through the host.
 */
import type { FileDialogOptions, OpenDialogOptions } from '#shared/windows/fileDialogs'
import { WindowOperation } from '#shared/windows/WindowOperation'
import type { LauncherAppController } from './LauncherAppController.ts'

/** Lets pages control their own window, and use the system's dialogs and clipboard. */
export function windowController(this: LauncherAppController) {
  const { host, platform } = this.app

  host.on('window-created', (window) => {
    for (const event of ['maximize', 'unmaximize'] as const) window.on(event, () => window.send('maximize', window.isMaximized()))
    // Full screen is reported with the same message as maximizing, so a page has a single state to
    // follow.
    for (const event of ['enter-full-screen', 'leave-full-screen'] as const) window.on(event, () => window.send('maximize', window.isFullScreen()))
    window.on('minimize', () => window.send('minimize', window.isMaximized()))
  })

  // Returns true if the operation was carried out, and false if it is unknown or does not apply,
  // such as hiding a hidden window.
  this.handle('control', async ({ sender }, operation: WindowOperation) => {
    switch (operation) {
      case WindowOperation.Minimize:
        await sender.minimize()
        return true
      case WindowOperation.Maximize:
        if (!sender.maximizable) return false
        // On macOS full screen takes the place of maximizing. On every system, the same operation
        // also restores the window.
        if (platform.os === 'osx') await sender.setFullScreen(!sender.isFullScreen())
        else if (sender.isMaximized()) await sender.unmaximize()
        else await sender.maximize()
        return true
      case WindowOperation.Hide:
        if (!sender.isVisible()) return false
        await sender.hide()
        return true
      case WindowOperation.Show:
        if (sender.isVisible()) return false
        await sender.show()
        return true
      case WindowOperation.Close:
        // The launcher has to run on while a game runs, and shows the window again after the game.
        if (this.parking) await sender.hide()
        else await sender.close()
        return true
      default:
        return false
    }
  })
  // Closes the sender only while it is hidden. A window that the user can see stays open.
  this.handle('close-unseen', ({ sender }) => (sender.isVisible() ? undefined : sender.close()))
  this.handle('focus', ({ sender }) => sender.show())
  this.handle('flash-frame', ({ sender }) => sender.flashFrame(true))
  this.handle('isMaximized', ({ sender }) => sender.isMaximized())
  this.handle('write-clipboard', (_message, text: string) => host.writeClipboard(text))
  this.handle('query-audio-permission', ({ sender }) => sender.requestMicrophone())
  this.handle('find-in-page', ({ sender }, text: string, options) => sender.findInPage(text, options))
  this.handle('stop-find-in-page', ({ sender }) => sender.stopFindInPage())
  this.handle('dialog:showOpenDialog', ({ sender }, options: OpenDialogOptions = {}) => host.dialogs.showOpenDialog(options, sender))
  this.handle('dialog:showSaveDialog', ({ sender }, options: FileDialogOptions = {}) => host.dialogs.showSaveDialog(options, sender))
}
