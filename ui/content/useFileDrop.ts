import { useDropHandler } from '../shell/drop/dropHandlers.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { useFailureNotice } from './useFailureNotice.ts'

/**
 * Takes files and folders that are dropped on the window, for as long as the page is there. What cannot be taken is told.
 * A modpack becomes a game of its own, whichever page is open, once the user has said so.
 *
 * @param take gets their paths
 */
export function useFileDrop(take: (paths: string[]) => Promise<unknown>) {
  const watchAction = useFailureNotice()
  const { show: askAboutModpack } = useDialog('HomeDropModpackDialog')
  return useDropHandler({
    onDrop(data) {
      // The list is empty as soon as this returns.
      const files = [...data.files]
      const takeAll = async () => {
        const paths = await Promise.all(files.map(window.windowController.getPathForFile))
        // What was dragged out of another page lies nowhere.
        const present = paths.filter(Boolean)
        const modpack = present.find((path) => /\.mrpack$/i.test(path))
        if (modpack) askAboutModpack(modpack)
        else if (present.length) await take(present)
      }
      void watchAction(files.map(({ name }) => name).join(', '), takeAll())
    },
  })
}
