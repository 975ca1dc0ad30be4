import { AnyError } from '#shared/exceptions/AnyError'
import type { DesktopDialogs, DesktopWindow } from '../DesktopHost.ts'
import { findLinuxDialogs } from './linuxDialogs.ts'
import { macDialogs } from './macDialogs.ts'
import type { SystemDialogs } from './SystemDialogs.ts'
import { windowsDialogs } from './windowsDialogs.ts'

/**
 * Creates the system's own dialogs. On Linux, the program for them is looked for when the first one is needed.
 * @param getNumber returns the system's id of a window, if it has one
 */
export function createDialogs(getNumber: (window: DesktopWindow) => number | undefined): DesktopDialogs {
  let found: SystemDialogs | undefined

  const getDialogs = async (): Promise<SystemDialogs> => {
    found ??= { win32: windowsDialogs, darwin: macDialogs }[process.platform as string] ?? (await findLinuxDialogs())
    if (!found) throw new AnyError('MissingDialogsError', 'The launcher shows dialogs with a program that it did not find: please install zenity or kdialog.')
    return found
  }

  const attach = <Options>(options: Options, window?: DesktopWindow) => ({ ...options, parent: window && getNumber(window) })

  return {
    async showOpenDialog(options, parent) {
      const filePaths = await (await getDialogs()).open(attach(options, parent))
      return { canceled: !filePaths.length, filePaths }
    },
    async showSaveDialog(options, parent) {
      const filePath = await (await getDialogs()).save(attach(options, parent))
      return { canceled: !filePath, filePath }
    },
    async showQuestion(options, parent) {
      return { response: (await (await getDialogs()).ask(attach(options, parent))) ? 1 : 0 }
    },
  }
}
