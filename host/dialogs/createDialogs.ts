import type { DesktopDialogs } from '../DesktopHost.ts'
import { getLinuxDialogs } from './linuxDialogs.ts'
import { macDialogs } from './macDialogs.ts'
import type { SystemDialogs } from './SystemDialogs.ts'
import { windowsDialogs } from './windowsDialogs.ts'

/** The dialogs of this system; which ones is found out when the first is needed. */
export function createDialogs(): DesktopDialogs {
  let found: SystemDialogs | undefined

  const getDialogs = (): SystemDialogs => {
    found ??= { win32: windowsDialogs, darwin: macDialogs }[process.platform as string] ?? getLinuxDialogs()
    if (!found) throw new Error('The launcher shows dialogs with a program that it did not find: please install zenity or kdialog.')
    return found
  }

  return {
    async showOpenDialog(options) {
      const filePaths = await getDialogs().open(options)
      return { canceled: !filePaths.length, filePaths }
    },
    async showSaveDialog(options) {
      const filePath = await getDialogs().save(options)
      return { canceled: !filePath, filePath }
    },
    async showQuestion(options) {
      const { isAgreed, isChecked } = await getDialogs().ask(options)
      return { response: isAgreed ? 1 : 0, checked: isChecked }
    },
  }
}
