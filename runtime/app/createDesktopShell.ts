/*
 * Adapts the host's shell functions to the `Shell` interface used by the launcher.
 */
import type { DesktopHost } from '#host/DesktopHost'
import type { Shell } from '../core/Shell.ts'
import { isDirectory } from '../files/presence.ts'

export function createDesktopShell({ shell }: DesktopHost): Shell {
  return {
    showItemInFolder: (path) => shell.showItemInFolder(path),
    // A path that is no folder gives false before `openPath` is reached.
    openDirectory: async (path) => (await isDirectory(path)) && (await shell.openPath(path)) === '',
    async openInBrowser(url) {
      await shell.openExternal(url)
      return true
    },
    createShortcut: (path, options) => shell.writeShortcut(path, options),
  }
}
