import { ModpackServiceKey } from '#shared/services/keys'
import { useDropHandler } from '../shell/drop/dropHandlers.ts'
import { useDialog } from '../shell/dialogs/useDialog.ts'
import { useService } from '../shell/services/useService.ts'
import { useFailureNotice } from './useFailureNotice.ts'

/**
 * Takes files and folders that are dropped on the window, for as long as the page is there. What cannot be taken is told.
 * A modpack becomes a game of its own, whichever page is open, once the user has said so.
 *
 * @param take gets their paths
 */
export function useFileDrop(take: (paths: string[]) => Promise<unknown>) {
  const watchAction = useFailureNotice()
  const { findModpacks } = useService(ModpackServiceKey)
  const { show: askAboutModpack } = useDialog('HomeDropModpackDialog')
  return useDropHandler({
    onDrop(data) {
      // The list is empty as soon as this returns.
      const files = [...data.files]
      const takeAll = async () => {
        const paths = await Promise.all(files.map(window.windowController.getPathForFile))
        // What was dragged out of another page lies nowhere.
        const present = paths.filter(Boolean)
        const modpacks = await findModpacks(present)
        const others = present.filter((path) => !modpacks.includes(path))
        if (modpacks[0]) askAboutModpack(modpacks[0])
        if (others.length) await take(others)
      }
      void watchAction(files.map(({ name }) => name).join(', '), takeAll())
    },
  })
}
